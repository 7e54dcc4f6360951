/** Who worked at each site, shift by shift. Suppliers see the details behind each status. */

const cell = 'border: 1px solid #ccc; padding: 4px 8px; vertical-align: top;'
const head = `${cell} font-weight: bold; background: #f5f5f5;`
const check = '<b style="color: green;">✔</b>'

export const gpsAttendanceTempl = `<% var isSupplier = (env.role || []).includes("supplier") %>
<% var details = isSupplier ? ["Status", "Start Time", "End Time", "Breaks Time", "Break Counts", "AV R/S", "AV Times"] : ["Status"] %>
<% var moment = function (time) { return ext.formatDate(time, "HH:mm") + " (" + ext.formatDate(time, "dd MMM yyyy") + ")" } %>
<tr><td>
<div style="margin: 8px 0;">Times - HH:MM<br>
<% if (isSupplier) { %>* - Insufficient Data<% } else { %>Verified Attendance - ${check}<% } %></div>
<% _.forEach(rows, function (customer) { %>
<div tabindex="0" style="overflow-x: auto; margin-bottom: 16px;">
<table style="width: 100%; border: 1px solid #999; border-collapse: collapse;">
<% _.forEach(customer.arData, function (location) { %>
<tr><td style="padding: 8px;">
<table style="width: 100%; border-collapse: collapse; text-align: left;">
<tr><td style="${cell}"></td>
<td colspan="<%= details.length %>" style="${cell} font-size: 17px;"><% if (isSupplier) { %><%= customer.customerName %> - <% } %><%= location.locationCode %></td></tr>
<% _.forEach(location.header, function (shift) { %>
<tr><td style="${head}">SHIFT BLOCK</td>
<td colspan="<%= details.length %>" style="${head}"><%= shift.shiftBlock %><br><%= moment(shift.inTime) %> - <%= moment(shift.outTime) %></td></tr>
<tr><td style="${head}"></td><td colspan="<%= details.length %>" style="${head}">SUMMARY</td></tr>
<tr><td style="${head}">Actual / Contracted</td>
<td colspan="<%= details.length %>" style="${head}"><%= shift.actualQty %>/<%= shift.contractQty %></td></tr>
<tr><td style="${head}">NAME</td><td colspan="<%= details.length %>" style="${head}">DETAILS</td></tr>
<% if (isSupplier) { %>
<tr><td style="${head}">Headers</td><% _.forEach(details, function (title) { %><td style="${head}"><%= title %></td><% }) %></tr>
<% } %>
<% _.forEach((location.data || {})[shift.shiftBlock], function (entry) { %>
<% var guard = entry || {} %>
<tr><td style="${cell}"><%= guard.employeeName %></td>
<% if (isSupplier) { %>
<td style="${cell}"><%= guard.attendanceStatus %></td>
<td style="${cell}"><%= ext.formatDate(guard.starttime, "HH:mm") %></td>
<td style="${cell}"><%= ext.formatDate(guard.endtime, "HH:mm") %></td>
<td style="${cell}"><%= guard.breaktime %></td>
<td style="${cell}"><%= guard.countbreak %></td>
<td style="${cell}"><%= guard.submitAV %></td>
<td style="${cell}"><%= ext.formatDate(guard.avStartTime, "HH:mm") %><br><%= ext.formatDate(guard.avEndTime, "HH:mm") %></td>
<% } else { %>
<td style="${cell}"><%= guard.attendanceStatus %><% if (guard.submitAV > 0) { %> ${check}<% } %></td>
<% } %></tr>
<% }) %>
<% }) %>
</table>
</td></tr>
<% }) %>
</table>
</div>
<% }) %>
</td></tr>`
