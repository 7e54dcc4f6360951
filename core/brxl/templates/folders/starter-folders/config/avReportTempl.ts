/** Who proved on a day that he was at work. A guard sees the times of his own proofs and what became of them. */

const cell = 'border: 1px solid #ccc; padding: 4px 8px; vertical-align: top; text-align: left;'

export const avReportTempl = `<% var isGuard = (env.role || []).includes("guard") %>
<% var day = config.date || ext.today() %>
<tr><td>
<div style="display: flex; flex-wrap: wrap; justify-content: space-between; gap: 4px 24px; margin: 8px 0;">
<div>Name - <%= env.employeeName %></div>
<div style="text-align: right;">Date - <%= ext.formatDate(day, "dd MMM yyyy") %><br>Day - <%= ext.getDayToDate(day) %></div>
</div>
<div style="overflow-x: auto;">
<table class="list-report" style="width: 100%; border: 1px solid #999; border-collapse: collapse;">
<% if (!_.isEmpty(rows)) { %>
<tr><% _.forEach(rows.header, function (column) { %><th style="${cell} background: #f5f5f5;"><%= column.label %></th><% }) %></tr>
<% _.forEach(rows.data, function (proof) { %>
<tr><% if (isGuard) { %>
<td style="${cell}"><%= ext.formatDate(proof.timestamp, "HH:mm") %></td>
<td style="${cell}"><% if (proof.status == "approved") { %><b style="color: green;">✔</b><% } else { %><b style="color: red;">✖</b><% } %> <%= proof.status %></td>
<% } else { _.forEach(rows.header, function (column) { %><td style="${cell}"><%= proof[column.id] %></td><% }) } %></tr>
<% }) %>
<% } %>
</table>
</div>
</td></tr>`
