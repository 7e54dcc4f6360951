/**
 * The page of the attendance register: a line for each sheet, a column for each day of the month. The first row says which month.
 * `docs/templates.md` explains the language.
 */
export const attendanceRegisterTempl = `<%
var first = rows[0] || {}
var days = first.month && first.year ? vyxUtility.getDatesFromDateRange(
  vyxUtility.getFirstDateOfMonth(first.month, first.year, env.timezone),
  vyxUtility.getLastDateOfMonth(first.month, first.year, env.timezone)
) : []
var cols = _.filter(config.projections.cols, function (col) { return col.visible != false })
%><div style="overflow-x: auto; font-family: Arial, sans-serif; color: #222;">
<h3 style="text-align: center;">\${env.businessName}</h3>
<table border="1" cellpadding="4" style="border-collapse: collapse; border-color: #ccc; font-size: 11px; white-space: nowrap;">
<tr style="white-space: normal;"><th>S.No.</th><% _.forEach(cols, function (col) { %><th>\${col.header}</th><% }) %><%
_.forEach(days, function (day, i) { %><th>\${i < 9 ? "0" : ""}\${i + 1}</th><% }) %></tr>
<% _.forEach(rows, function (row, i) { var sheet = row.attendanceData || {} %><tr><th>\${i + 1}</th><%
_.forEach(cols, function (col) { %><td>\${row[col.header]}</td><% })
_.forEach(days, function (entry) { var day = sheet[entry.dtString] %><td><%
if (day && day.attType) { %>\${day.attType}( \${day.workingHrs || 0}<% if (day.overtimeHrs > 0) { %>+\${day.overtimeHrs}<% } %>)<% } %></td><% }) %></tr>
<% }) %></table>
</div>`
