/**
 * The year's statutory payments: service tax by quarter, provident fund and state insurance by month. A business writes its
 * registration numbers into this text, in place of the two underscores.
 */

const cell = 'border: 1px solid #ccc; padding: 5px 3px; text-align: center;'

export const dgOfficeReportTempl = `<% var invoices = rows[0] || [] %>
<% var payslips = rows[1] || [] %>
<% var ofYear = invoices[0] || {} %>
<% var paidInYear = payslips[0] || {} %>
<% var year = ofYear.year || (config.period || {}).year || "" %>
<% var quarters = ["Jan-Mar", "Apr-Jun", "Jul-Sep", "Oct-Dec"] %>
<% var months = ["Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"] %>
<% var serviceTax = [0, 0, 0, 0] %>
<% _.forEach(invoices, function (row) { serviceTax[row.quarter - 1] = row.quarterlySum }) %>
<% var epf = [0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0] %>
<% var esic = [0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0] %>
<% _.forEach(payslips, function (row) { %>
<% epf[parseInt(row.month, 10) - 1] = row.monthlyEpf %>
<% esic[parseInt(row.month, 10) - 1] = row.monthlyEsic %>
<% }) %>
<% var statement = function (labels, name, amounts, total) { %>
<div style="overflow-x: auto; margin: 8px 0 20px;">
<table style="width: 100%; border-collapse: collapse; font-size: 11px;">
<tr><th style="${cell}">Month</th><% _.forEach(labels, function (label) { %><th style="${cell}"><%= label %></th><% }) %><th style="${cell}">Total</th></tr>
<tr><td style="${cell}"><%= name %></td><% _.forEach(amounts, function (amount) { %><td style="${cell}"><%= ext.applyFormat("%.2f", amount || 0) %></td><% }) %><td style="${cell}"><%= ext.applyFormat("%.2f", total || 0) %></td></tr>
</table>
</div>
<% } %>
<div style="width: 100%; font-family: Arial, sans-serif; font-size: 13px; line-height: 1.5; color: #222;">
<div style="text-align: center; margin-bottom: 12px;"><b>Company Name: <%= env.businessName || "--" %></b></div>
<div><b>1. Service Tax Registration Number: __</b></div>
<div>Details of total service tax (Rs) for the year: <%= year %>: </div>
<% statement(quarters, "Service Tax", serviceTax, ofYear.annualSum) %>
<div><b>2. EPF Registration Number: __</b></div>
<div>Details of total EPF amount (Rs) for the year: <%= year %>: </div>
<% statement(months, "EPF", epf, paidInYear.annualEpf) %>
<div><b>3. ESIC Registration Number: __</b></div>
<div>Details of total ESIC amount (Rs) for the year: <%= year %>: </div>
<% statement(months, "ESIC", esic, paidInYear.annualEsic) %>
</div>`
