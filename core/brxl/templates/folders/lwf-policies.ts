/** Labour welfare fund by state, as of 2018. */

export interface LwfPolicy {
  /** As in the list of states, but "Puducherry". */
  state: string
  /**
   * Goes together with the months below, though nothing but the rows keeps the two in step. The
   * 'Annual' rows list one month, the 'Half Yearly' rows two and the 'Monthly' rows twelve, so a
   * change to one field needs a look at the other.
   */
  contributionFrequency: 'Annual' | 'Monthly' | 'Half Yearly' | 'N/A'
  /**
   * Two-digit month codes as text, the same codes as the ids of the `month` list in resources.ts.
   * Comparing with an unpadded '6' would miss '06'. The list is empty where there is no
   * contribution, as for Puducherry.
   */
  contributionMonths: string[]
  /** An amount, or a brixel text on the gross salary. */
  employeeContribution: number | string
  /**
   * Takes the same two forms as the employee's share, so a reader must test for a text before
   * calculating with it. Amounts may be fractions, such as Delhi's 2.25.
   */
  employerContribution: number | string
  /** Day and month ("15-01"), or a day of every month. */
  dueDate: string
  /** Brixel condition for the employees whom the fund covers. */
  rules: string | null
}

/**
 * One array stands behind the Kerala and the Haryana row, so changing it in place through one of
 * them would change the other as well.
 */
const calendarYear = ['01', '02', '03', '04', '05', '06', '07', '08', '09', '10', '11', '12']
/**
 * April to March: `slice(3)` gives '04' to '12', and `slice(0, 3)` adds '01' to '03' at the end.
 * It holds the same twelve codes as the calendar year, so only code that depends on their order
 * sees a difference.
 */
const financialYear = [...calendarYear.slice(3), ...calendarYear.slice(0, 3)]
/**
 * Shared by the rows that collect once a year and by Telangana.
 */
const december = ['12']
/**
 * June and December. The due date of such a row is one text naming two days, as with Delhi's
 * '15-07 or 15-01'.
 */
const halfYears = ['06', '12']

/**
 * One row for each state, found by its exact name; reference-data.test.ts expects 16 rows and
 * parses the rules. A rule compares `employeeType` with option ids from resources.ts, such as
 * "regular", so renaming an id there changes who is matched without any type error. Limits written
 * with <= include the limit itself: in Madhya Pradesh a gross salary of 10000 is covered and 10001
 * is not. A row with `rules: null` has no condition to evaluate, so null must be handled before
 * parsing. `dueDate` can also be 'N/A' or name two days, so it cannot be parsed as a single date
 * without checking.
 */
export const lwfPolicies: LwfPolicy[] = [
  {
    state: 'Karnataka',
    contributionFrequency: 'Annual',
    contributionMonths: december,
    employeeContribution: 20,
    employerContribution: 40,
    dueDate: '15-01',
    rules: 'employeeType == "dailyWager" or employeeType == "regular"',
  },
  {
    state: 'Tamil Nadu',
    contributionFrequency: 'Annual',
    contributionMonths: december,
    employeeContribution: 10,
    employerContribution: 20,
    dueDate: '31-01',
    rules:
      'employeeType == "regular" and ( productSubCategory != "manager" or (productSubCategory == "supervisor" and grossSalary <= (3500)))',
  },
  {
    state: 'Andhra Pradesh',
    contributionFrequency: 'Annual',
    contributionMonths: december,
    employeeContribution: 30,
    employerContribution: 70,
    dueDate: '31-01',
    rules:
      '(employeeType == "regular" or employeeType == "dailyWager") and (productSubCategory != "manager" or (productSubCategory == "supervisor" and grossSalary <= (1600)))',
  },
  {
    state: 'Kerala',
    contributionFrequency: 'Monthly',
    contributionMonths: calendarYear,
    employeeContribution: 20,
    employerContribution: 20,
    dueDate: '20',
    rules: 'employeeType == "regular" or employeeType == "dailyWager"',
  },
  {
    state: 'Maharashtra',
    contributionFrequency: 'Half Yearly',
    contributionMonths: halfYears,
    employeeContribution: 'if(grossSalary > 3000, 12, 6)',
    employerContribution: 'if(grossSalary > 3000, 18, 36)',
    dueDate: '15-06 or 15-01',
    rules:
      'employeeType == "regular" and (productSubCategory != "manager" or (productSubCategory == "supervisor" and grossSalary <= (3500)))',
  },
  {
    state: 'Goa',
    contributionFrequency: 'Annual',
    contributionMonths: december,
    employeeContribution: 120,
    employerContribution: 360,
    dueDate: '31-01',
    rules:
      '(employeeType == "regular" or employeeType == "DailyWager") and (productSubCategory != "manager" or (productSubCategory == "supervisor" and grossSalary <= (3500)) and ((month > 08 and year == 2015) or year > 2015))',
  },
  {
    state: 'Delhi',
    contributionFrequency: 'Half Yearly',
    contributionMonths: halfYears,
    employeeContribution: 0.75,
    employerContribution: 2.25,
    dueDate: '15-07 or 15-01',
    rules:
      'employeeType == "regular" and ( productSubCategory != "manager" or (productSubCategory == "supervisor" and grossSalary <= (2500)))',
  },
  {
    state: 'Punjab',
    contributionFrequency: 'Monthly',
    contributionMonths: financialYear,
    employeeContribution: 5,
    employerContribution: 20,
    dueDate: '15',
    rules: null,
  },
  {
    state: 'Chandigarh',
    contributionFrequency: 'Monthly',
    contributionMonths: financialYear,
    employeeContribution: 5,
    employerContribution: 20,
    dueDate: '15',
    rules: null,
  },
  {
    state: 'Haryana',
    contributionFrequency: 'Monthly',
    contributionMonths: calendarYear,
    employeeContribution: 10,
    employerContribution: 20,
    dueDate: '31-12',
    rules: 'employeeType == "regular" or employeeType == "dailyWager"',
  },
  {
    state: 'Madhya Pradesh',
    contributionFrequency: 'Half Yearly',
    contributionMonths: halfYears,
    employeeContribution: 10,
    employerContribution: 30,
    dueDate: '15-07 or 15-01',
    rules: '(employeeType == "regular" or employeeType == "dailyWager" ) and grossSalary <= 10000',
  },
  {
    state: 'Chhattisgarh',
    contributionFrequency: 'Half Yearly',
    contributionMonths: halfYears,
    employeeContribution: 15,
    employerContribution: 45,
    dueDate: '31-07 or 31-01',
    rules:
      '(employeeType == "regular" or employeeType == "dailyWager") and (productSubCategory != "manager" or (productSubCategory == "supervisor" and grossSalary <= (3500)))',
  },
  {
    state: 'Gujarat',
    contributionFrequency: 'Half Yearly',
    contributionMonths: halfYears,
    employeeContribution: 6,
    employerContribution: 12,
    dueDate: '31-06 or 31-12',
    rules:
      '(employeeType == "regular" or employeeType == "dailyWager") and (productSubCategory != "manager" or (productSubCategory == "supervisor" and grossSalary <= (3500)))',
  },
  {
    state: 'West Bengal',
    contributionFrequency: 'Half Yearly',
    contributionMonths: halfYears,
    employeeContribution: 3,
    employerContribution: 6,
    dueDate: '15-07 or 15-12',
    rules:
      'employeeType == "regular" and (productSubCategory != "manager" or (productSubCategory == "supervisor" and grossSalary <= (2500)))',
  },
  {
    state: 'Puducherry',
    contributionFrequency: 'N/A',
    contributionMonths: [],
    employeeContribution: 0,
    employerContribution: 0,
    dueDate: 'N/A',
    rules: null,
  },
  {
    state: 'Telangana',
    contributionFrequency: 'N/A',
    contributionMonths: december,
    employeeContribution: 2,
    employerContribution: 5,
    dueDate: '31-12',
    rules:
      'employeeType == "regular" and ((productSubCategory != "manager" or productSubCategory == "supervisor") and grossSalary <= (1600))',
  },
]
