/** Applicants, above all guards, from their application to its approval or rejection. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { applicationTempl } from './config/applicationTempl'
import { cardValue, listCard } from './list-card'
import {
  createTxn,
  date,
  deleteTxn,
  editTxn,
  employeePicker,
  inFilters,
  inFiltersAndReports,
  inNeither,
  listTxn,
  mapMarker,
  number,
  ordinary,
  picker,
  select,
  spreadsheetTxns,
  starterFolder,
  statusMove,
  text,
  toggle,
  viewTxn,
} from './starter-folder'

/** Once an applicant is approved, the address is kept with the employee. */
const presentAddress = { ...inFilters, readonlyExpr: 'recruitmentStatus.id == "approved"' }

const pickedByName = { textFields: { name: true }, valueField: 'id', primaryFilter: 'name' }

/** Further particulars show only on demand. The option list of a choice has the id of the field. */
const onDemand = { visibleExpr: 'showAllFields == true' }
const moreText = (id: string, label: string, keys?: FieldDef) => text(id, label, { ...inFilters, ...onDemand, ...keys })
const moreNumber = (id: string, label: string) => number(id, label, { ...inFilters, ...onDemand })
const moreDate = (id: string, label: string) => date(id, label, { ...inFilters, ...onDemand })
const moreChoice = (id: string, label: string, keys?: FieldDef) => select(id, label, id, { ...inFiltersAndReports, ...onDemand, ...keys })
const moreMedia = (id: string, label: string) => picker(id, label, 'mediaName', { ...inNeither, ...onDemand, ...pickedByName })

export const recruitment = starterFolder(() => ({
  row: {
    id: 'recruitment',
    label: 'Recruitment',
    ...ordinary,
    allowOfflineOperation: true,
    constraints: 'cons.unique("beltNo")',
    rowTemplate: listCard([
      ['Status:', cardValue('recruitmentStatus.label')],
      ['Employee:', `Name: ${cardValue('employeeId[0].name')}`],
      ['Designation:', `Name: ${cardValue('designation[0].name')}`],
      ['Department:', cardValue('department.label')],
      ['Belt No:', cardValue('beltNo')],
      ['Applicant Name:', cardValue('applicantName')],
      ['Mobile:', cardValue('mobile')],
      ['Employee Type:', cardValue('employeeType.label')],
    ]),
    printPreviewTemplate: applicationTempl(),
  },

  fields: [
    select('recruitmentStatus', 'Status', 'recruitmentStatus', {
      ...inFiltersAndReports,
      defaults: 'applied',
      readonlyExpr: 'true',
      notnull: true,
    }),
    employeePicker('employeeId', 'Employee', { ...inFiltersAndReports, readonlyExpr: 'true' }),
    picker('designation', 'Designation (*)', 'productName', { ...inFiltersAndReports, notnull: true, ...pickedByName }),
    text('applicantName', 'Applicant Name (*)', inFilters),
    text('fatherName', 'Father/Husband Name (*)', inFilters),
    date('birthDate', 'Birth Date (*)', { ...inFilters, allowNullValue: false }),
    text('mobile', 'Mobile (*)', inFilters),
    text('address1', 'Address1 (*)', presentAddress),
    text('address2', 'Address2', presentAddress),
    text('city', 'City (*)', presentAddress),
    select('state', 'State/Union Territory (*)', 'state', { ...presentAddress, includeInReports: true }),
    text('nominee', 'Nominee Name (*)', inFilters),
    select('qualification', 'Qualification', 'qualification', { ...inFiltersAndReports, notnull: true }),
    date('dateOfJoining', 'Date of Joining', { ...inFilters, allowNullValue: false }),
    toggle('showAllFields', 'Show All Fields', { ...inFiltersAndReports, defaults: false }),

    moreChoice('department', 'Department', { defaults: 'worker', notnull: true }),
    text('beltNo', 'Belt No', { ...inFilters, readonlyExpr: 'true' }),
    moreChoice('relationshipWithMember', 'Relationship with member', { defaults: 'F', notnull: true }),
    moreText('motherName', 'Mother Name'),
    moreText('birthPlace', 'Birth Place'),
    moreChoice('gender', 'Gender', { defaults: 'male', notnull: true }),
    moreChoice('maritalStatus', 'Marital Status', { ...inFilters, defaults: 'U', notnull: true }),
    moreChoice('nationality', 'Nationality', { ...inFilters, defaults: 'Indian', notnull: true }),
    moreChoice('bloodGroup', 'Blood Group', { notnull: false }),
    moreText('telephone', 'Telephone'),
    moreMedia('photo', 'Photo'),
    // Follows city and state when the record is saved.
    mapMarker('locationMarker', 'Location Marker', { visibleExpr: 'false' }),
    moreText('zipcode', 'Zipcode', presentAddress),
    moreText('emailId', 'Email Id'),
    moreChoice('employeeType', 'Employee Type', { defaults: 'dailyWager', notnull: true }),
    moreText('permanentAddress1', 'Permanent Address1'),
    moreText('permanentAddress2', 'Permanent Address2'),
    moreText('permanentCity', 'Permanent City'),
    moreChoice('permanentState', 'Permanent State'),
    moreText('permanentZipcode', 'Permanent Zipcode'),
    moreText('bankAcNo', 'Bank Ac No'),
    moreText('bankName', 'Bank Name'),
    moreText('bankIfscCode', 'Bank IFSC Code'),
    moreChoice('memberOfUnion', 'Member Of Union', { notnull: false }),
    moreText('nameOfUnion', 'Name Of Union'),
    moreText('previousCompanyDesignation', 'Previous Company Designation'),
    moreText('reasonToQuit', 'Reason To Quit'),
    moreText('workExperience', 'Work Experience'),
    moreMedia('identityProof', 'Identity Proof'),

    moreNumber('height', 'Height (cms)'),
    moreNumber('weight', 'Weight (kg)'),
    moreNumber('chest', 'Chest (cms)'),
    moreChoice('hairColor', 'Hair Color'),
    moreChoice('eyeColor', 'Eye Color'),
    moreChoice('complexion', 'Complexion'),
    moreText('identificationMark', 'Identification Mark'),
    moreText('spouseName', 'Spouse Name'),
    moreMedia('qualificationDocuments', 'Qualification Documents'),
    moreText('languagesRead', 'Languages (Read)'),
    moreText('languagesWrite', 'Languages (Write)'),
    moreText('languagesSpeak', 'Languages (Speak)'),

    moreText('pvNo', 'Police Verification No'),
    moreDate('pvDate', 'Police Verification Date'),
    moreText('pvCriminology', 'Criminology'),
    moreDate('pvSendDate', 'Send Date'),
    moreDate('pvReturnDate', 'Return Date'),
    moreText('pvStationName', 'Police Station Name'),
    moreText('pvRemarks', 'Police Verification Remarks'),
    moreMedia('pvReport', 'Police Verification Report'),

    moreChoice('gunmanCategory', 'Gunman Category', { notnull: false }),
    moreText('gunmanLicenseNo', 'License No'),
    moreText('gunmanGunNo', 'Gun No'),
    moreText('gunmanArmType', 'Type Of Arm'),
    moreText('gunmanLicenseArea', 'License Area'),
    moreDate('gunmanLicenseExpiryDate', 'License Expiry Date'),
    moreDate('gunmanExpectedDateOfLicenseInspection', 'Expected Date Of License Inspection'),

    moreText('exServiceManUnitNo', 'Ex-Service Man Unit No'),
    moreDate('exServiceManDateOfJoining', 'Joining Date (Ex Service)'),
    moreDate('exServiceManDateOfLeaving', 'Exit Date (Ex Service)'),
    moreText('exServiceManLastDesignation', 'Last Designation'),
    moreText('exServiceManCivilExperience', 'Civil Experience'),

    moreMedia('signature', 'Signature'),
    moreMedia('documentsAttached', 'Documents (Attached)'),
    moreChoice('reasonOfLeavingForPf', 'Reason Of Leaving - PF'),
    moreChoice('reasonOfLeavingForEsi', 'Reason Of Leaving - ESI'),
    moreText('panNo', 'PAN No'),
    moreText('aadharNo', 'Aadhar No'),
    moreText('pfNo', 'PF No'),
    moreText('uanNo', 'UAN No'),
    moreText('esicNo', 'ESIC No'),
  ],

  txns: [
    createTxn({
      txnWorkerHandler: 'vyx_recruitment_create',
      actions: 'beltNo = seq.nextval("beltNoSeq", "beltNo = nextval; cons.unique(\\"beltNo\\")")',
    }),
    editTxn({ txnWorkerHandler: 'vyx_recruitment_edit', txnPostHandler: 'vyx_recruitment_edit_post_handler' }),
    viewTxn(),
    listTxn(),
    statusMove(
      'approve',
      'Approve Applicant',
      { status: 'recruitmentStatus', from: ['applied', 'rejected'], to: 'approved' },
      { displayOrder: 0, txnServerHandler: 'vyx_recruitment_approve' },
    ),
    statusMove('reject', 'Reject Applicant', { status: 'recruitmentStatus', from: 'applied', to: 'rejected' }, { displayOrder: 6 }),
    ...spreadsheetTxns(),
    deleteTxn(),
  ],
}))
