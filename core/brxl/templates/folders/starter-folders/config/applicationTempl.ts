/** The application as a document: the applicant, then what a guard's employer has to know. */
import { bold, businessHeading, dateValue, heading, type Pair, pairs, printPage, rule, together, value } from '../print-layout'

const of = (label: string, id: string): Pair => [label, value(`fields.${id}`)]
const boldOf = (label: string, id: string): Pair => [label, bold(value(`fields.${id}`))]
const dateOf = (label: string, id: string, format?: string): Pair => [label, dateValue(`fields.${id}`, format)]

/** In lines that are close enough for one sheet. */
const section = (caption: string, ...lines: Pair[][]) =>
  together(rule, heading(caption), `<div style="line-height: 1.2;">${pairs(...lines)}</div>`)

export const applicationTempl = () =>
  printPage(
    businessHeading,
    section(
      'Employee Details:',
      [['Recruitment Id:', value('row.id')]],
      [boldOf('Applicant Name:', 'applicantName')],
      [of('Belt No:', 'beltNo')],
      [of('Gender:', 'gender'), dateOf('Birth Date:', 'birthDate', 'dd MMM  yyyy')],
      [of('Father Name:', 'fatherName'), of('Mother Name:', 'motherName')],
      [of('Designation:', 'designation[0].name'), of('Department:', 'department')],
      [of('Mobile Number:', 'mobile'), of('Phone:', 'telephone')],
      [of('Address 1:', 'address1'), of('Address 2:', 'address2')],
      [of('City:', 'city'), of('State:', 'state')],
      [of('Zipcode:', 'zipcode')],
      [of('Permanent Address 1:', 'permanentAddress1'), of('Permanent Address 2:', 'permanentAddress2')],
      [of('Permanent City:', 'permanentCity'), of('Permanent State:', 'permanentState')],
      [of('Permanent Zipcode:', 'permanentZipcode')],
      [boldOf('Work Experience:', 'workExperience')],
      [of('Bank Account Number:', 'bankAcNo'), of('Bank Name:', 'bankName')],
      [of('Bank IFSC Code:', 'bankIfscCode'), of('Nominee Name:', 'nominee')],
      [of('Member Of Union:', 'memberOfUnion'), of('Name Of Union:', 'nameOfUnion')],
      [of('Qualification:', 'qualification'), of('Recruitment Status:', 'recruitmentStatus')],
      [of('Previous Designation:', 'previousCompanyDesignation'), of('Reason to Quit:', 'reasonToQuit')],
    ),
    section(
      'Personal Details:',
      [of('Birth Place:', 'birthPlace'), of('Blood Group:', 'bloodGroup')],
      [of('Height:', 'height'), of('Weight:', 'weight')],
      [of('Chest:', 'chest'), of('Complexion:', 'complexion')],
      [of('Hair Color:', 'hairColor'), of('Eye Color:', 'eyeColor')],
      [of('Identification Mark:', 'identificationMark')],
      [of('Marital Status:', 'maritalStatus'), of('Spouse Name:', 'spouseName')],
      [of('Languages Read:', 'languagesRead'), of('Languages Write:', 'languagesWrite')],
      [of('Languages Speak:', 'languagesSpeak')],
    ),
    section(
      'Employee Police Verification Details:',
      [of('PV Criminology:', 'pvCriminology'), dateOf('PV Date:', 'pvDate', ' dd MMM yyyy')],
      [of('Police Station Number:', 'pvNo'), of('Station Name:', 'pvStationName')],
      [dateOf('PV Send Date:', 'pvSendDate'), dateOf('PV Return Date:', 'pvReturnDate')],
      [of('PV Remarks:', 'pvRemarks')],
    ),
    section(
      'Employee Gunman Details:',
      [of('License Number:', 'gunmanLicenseNo'), of('Arm Type:', 'gunmanArmType')],
      [of('Category:', 'gunmanCategory'), dateOf('Expected Date of License Inspection:', 'gunmanExpectedDateOfLicenseInspection')],
      [of('Gun Number:', 'gunmanGunNo'), of('License Area:', 'gunmanLicenseArea')],
      [dateOf('License Expiry Date:', 'gunmanLicenseExpiryDate')],
    ),
    section(
      'Employee Ex-ServiceMan Details:',
      [of('Civil Experience:', 'exServiceManCivilExperience'), of('Last Designation', 'exServiceManLastDesignation')],
      [dateOf('Date Of Joining:', 'exServiceManDateOfJoining'), dateOf('Date Of Leaving', 'exServiceManDateOfLeaving')],
      [of('Unit No', 'exServiceManUnitNo')],
    ),
    rule,
  )
