// biome-ignore-all format: written by a program
/** The fields of the delivered folders. Not to be changed by hand: `npx vitest run --project utc core/brxl/records --update` writes them anew. */
import type { Amount, Choice, Choices, Day, Files, Lines, Marks, NoFields, OneOf, Password, Period, Picked, Position, Switch, Text, Undeclared } from '.'

/**
 * Keys are folder ids in the order of the settings, and each value holds only what lies under
 * `attributes.customFields`. Each name inside a `Picked<...>` below is again a key of this type,
 * which is how a picked record leads on to its own fields: `contracts.customerId` is
 * `Picked<'partners'>`, and so its `email` can be read.
 */
export type FolderFields = {
  /**
   * `NoFields` is written when neither a declared field nor an undeclared value leaves a type for
   * the folder. The key stays, so the folder's id is still known.
   */
  blank: NoFields
  employees: {
    password: Password
    allowLogin: Switch
    locationMarker: Marks
    employeeName: Text
    groups: Choices<string>
    /**
     * Points to a `recruitment` record, where `beltNo` itself is a text. That folder points back
     * through `employeeId`, so the types refer to each other in a circle.
     */
    beltNoPicker: Picked<'recruitment'>
    /**
     * The value is one of the ids under `Options`. A creation may hand over the bare id, as the
     * test does with 'daysOfMonth', while a stored choice is read through its `id`.
     */
    gender: Choice<Options['gender']>
    nationality: Choice<Options['nationality']>
    birthDate: Day
    mobile: Text
    emailId: Text
    address1: Text
    address2: Text
    city: Text
    state: Choice<Options['state']>
    zipcode: Text
    fatherName: Text
    relationshipWithMember: Choice<Options['relationshipWithMember']>
    qualification: Choice<Options['qualification']>
    maritalStatus: Choice<Options['maritalStatus']>
    employeeType: Choice<Options['employeeType']>
    /**
     * Designations are records of `products`, not options of a list. Settings such as
     * `pfDeduction` and `price` are therefore found on the picked product.
     */
    designation: Picked<'products'>
    designationsForClientDeployment: Picked<'products'>
    department: Choice<Options['department']>
    dateOfJoining: Day
    dateOfLeaving: Day
    reasonOfLeavingForPf: Choice<Options['reasonOfLeavingForPf']>
    reasonOfLeavingForEsi: Choice<Options['reasonOfLeavingForEsi']>
    bankAcNo: Text
    bankName: Text
    bankIfscCode: Text
    pfDeduct: Switch
    pfExceed: Switch
    esiDeduct: Switch
    esiExceed: Switch
    /**
     * The name differs between folders: `partners` and `contracts` call their percentage
     * `esiEmpPercentage`. Copying by equal keys would miss it.
     */
    esiPercentage: Amount
    panNo: Text
    aadharNo: Text
    pfNo: Text
    uanNo: Text
    esicNo: Text
    /**
     * Columns come from a nested call of `typesOf` with the place
     * "employees.weeklyRestPolicyItems[]". The column is `weeklyRestPolicy`; the test relies on
     * `policy` being refused even when reached through two pickers.
     */
    weeklyRestPolicyItems: Lines<{
      employmentPeriod: Period
      weeklyRestPolicy: Choice<Options['weeklyRestPolicy']>
    }>
    tracking: Switch
  }
  partners: {
    /**
     * The list is named by the field's data source, not by its id, hence `partnerGroups` for
     * `groups`. In `employees` the same id has no named list and stays `string`.
     */
    groups: Choices<Options['partnerGroups']>
    state: Choice<Options['state']>
    /**
     * Country ids are numbers because the options come from a /common/ address, so comparing one
     * with '91' as a string does not compile.
     */
    mobileCountryId: Choice<number>
    mobile: Text
    email: Text
    bxhandle: Text
    photo: Picked<'media'>
    logo: Picked<'media'>
    websiteUrl: Text
    locationItems: Lines<{
      /**
       * Here the code is plain text. Elsewhere the same id can be a `Choice<string>`, as in
       * `shiftItems`, or `Choices<string>`, as in `gstInItems`, so code that matches locations
       * must first bring the values to one form.
       */
      locationCode: Text
      address1: Text
      city: Text
      districtId: Picked<'district'>
      state: Choice<Options['state']>
      zipcode: Text
      telephone: Text
      /**
       * A map-marker field gives `Marks`, unlike the `Position` under the same id in
       * `photoevidence`, which comes from a location field. The two are separate types.
       */
      location: Marks
      headOffice: Switch
    }>
    gstInItems: Lines<{
      gstIn: Text
      locationCode: Choices<string>
      state: Choice<Options['state']>
    }>
    shiftItems: Lines<{
      locationCode: Choice<string>
      shiftCode: Text
      inTime: Choice<Options['timeSlot']>
      outTime: Choice<Options['timeSlot']>
      /**
       * The validity of a shift is kept as two separate days, not as one `Period` like
       * `contractPeriod`, so either end can be missing by itself.
       */
      from: Day
      to: Day
    }>
    bankDetails: Lines<{
      bankAcNo: Text
      bankName: Text
      bankIfscCode: Text
    }>
    pfDeduct: Switch
    /**
     * Despite the shared ending, this is an on/off value, as is `esiPolicy`, whereas
     * `attendancePolicy` and `payrollDaysPolicy` hold the id of an option.
     */
    pfPolicy: Switch
    pfPercentage: Amount
    pfAmount: Amount
    esiDeduct: Switch
    esiExceed: Switch
    esiEmpPercentage: Amount
    esiPolicy: Switch
    esiAmount: Amount
    panNo: Text
    cinNo: Text
    serviceTaxRegistrationNo: Text
    tanNo: Text
    pfRegistrationNo: Text
    esiCompanyCode: Text
    esiBranchCode: Text
    attendancePolicy: Choice<Options['attendancePolicy']>
    weeklyRestPolicy: Choice<Options['weeklyRestPolicy']>
    /**
     * One of its ids is 'flatNumberOfPayrollDaysEveryMonth', and `payrollDays` beside it holds a
     * number. The types do not tie the two together, so any pairing of them compiles.
     */
    payrollDaysPolicy: Choice<Options['payrollDaysPolicy']>
    payrollDays: Amount
    notifyOnOutOfBoundary: Switch
  }
  businessdocs: {
    particularsList: Lines<{
      particularName: Text
      particularDetail: Text
    }>
    documentsList: Lines<{
      documentName: Text
      documentId: Text
      documentValidFrom: Day
      documentValidUpto: Day
      /**
       * The file is not stored in the line: the picker leads to a `media` record, whose
       * `mediaFileAttached` holds it.
       */
      documentAttachment: Picked<'media'>
    }>
  }
  products: {
    code: Text
    keywords: Text
    description: Text
    productType: Choice<Options['productType']>
    /**
     * Field id and list name part ways here too: the ids are under `Options['category']`, and
     * those of the next field under `Options['subCategory']`.
     */
    productCategory: Choice<Options['category']>
    productSubCategory: Choice<Options['subCategory']>
    pfDeduction: Switch
    esiDeduction: Switch
    uom: Choice<Options['uom']>
    currencyId: Choice<number>
    purchasePrice: Amount
    price: Amount
    taxable: Switch
    /**
     * The option ids are the numbers 0, 5, 12, 18 and 28. In the lines of `invoices` the same id
     * is a plain `Amount`, so a rate taken from a product has to be unwrapped from its choice
     * first.
     */
    gst: Choice<Options['gst']>
    hsnCode: Text
    sacCode: Text
    taxes: Lines<{
      taxName: Text
      taxRate: Amount
    }>
    totalTaxes: Amount
    openingStock: Amount
    stockInHand: Amount
    lowStockQty: Amount
    reorder: Switch
    forSell: Switch
    forPurchase: Switch
    comments: Lines<{
      comment: Text
    }>
    /**
     * Declared as text, so it is no `Day` and carries no date handling by its type.
     */
    rowCreated: Text
  }
  SVR: {
    customerId: Picked<'partners'>
    photo: Picked<'media'>
    location: Position
  }
  /**
   * Many ids recur in `employees`, but each folder is written from its own declarations. A field
   * changed in one does not follow in the other, while lists of the same name are shared through
   * `Options`.
   */
  recruitment: {
    recruitmentStatus: Choice<Options['recruitmentStatus']>
    employeeId: Picked<'employees'>
    designation: Picked<'products'>
    applicantName: Text
    fatherName: Text
    birthDate: Day
    mobile: Text
    address1: Text
    address2: Text
    city: Text
    state: Choice<Options['state']>
    nominee: Text
    qualification: Choice<Options['qualification']>
    dateOfJoining: Day
    showAllFields: Switch
    department: Choice<Options['department']>
    beltNo: Text
    relationshipWithMember: Choice<Options['relationshipWithMember']>
    motherName: Text
    birthPlace: Text
    gender: Choice<Options['gender']>
    maritalStatus: Choice<Options['maritalStatus']>
    nationality: Choice<Options['nationality']>
    bloodGroup: Choice<Options['bloodGroup']>
    telephone: Text
    photo: Picked<'media'>
    locationMarker: Marks
    zipcode: Text
    emailId: Text
    employeeType: Choice<Options['employeeType']>
    permanentAddress1: Text
    permanentAddress2: Text
    permanentCity: Text
    /**
     * Uses a list of its own. Its union has the same members as `state`, so TypeScript lets values
     * pass between the two, but only as long as both lists change together.
     */
    permanentState: Choice<Options['permanentState']>
    permanentZipcode: Text
    bankAcNo: Text
    bankName: Text
    bankIfscCode: Text
    memberOfUnion: Choice<Options['memberOfUnion']>
    nameOfUnion: Text
    previousCompanyDesignation: Text
    reasonToQuit: Text
    workExperience: Text
    identityProof: Picked<'media'>
    height: Amount
    weight: Amount
    chest: Amount
    hairColor: Choice<Options['hairColor']>
    eyeColor: Choice<Options['eyeColor']>
    complexion: Choice<Options['complexion']>
    identificationMark: Text
    spouseName: Text
    qualificationDocuments: Picked<'media'>
    languagesRead: Text
    languagesWrite: Text
    languagesSpeak: Text
    pvNo: Text
    pvDate: Day
    pvCriminology: Text
    pvSendDate: Day
    pvReturnDate: Day
    pvStationName: Text
    pvRemarks: Text
    pvReport: Picked<'media'>
    gunmanCategory: Choice<Options['gunmanCategory']>
    gunmanLicenseNo: Text
    gunmanGunNo: Text
    gunmanArmType: Text
    gunmanLicenseArea: Text
    gunmanLicenseExpiryDate: Day
    gunmanExpectedDateOfLicenseInspection: Day
    exServiceManUnitNo: Text
    exServiceManDateOfJoining: Day
    exServiceManDateOfLeaving: Day
    exServiceManLastDesignation: Text
    exServiceManCivilExperience: Text
    signature: Picked<'media'>
    documentsAttached: Picked<'media'>
    reasonOfLeavingForPf: Choice<Options['reasonOfLeavingForPf']>
    reasonOfLeavingForEsi: Choice<Options['reasonOfLeavingForEsi']>
    panNo: Text
    aadharNo: Text
    pfNo: Text
    uanNo: Text
    esicNo: Text
  }
  /**
   * No field of its own is declared, so only what all records have, such as a name and a date, is
   * typed for this folder.
   */
  holidays: NoFields
  /**
   * Holds the pay components by `designation`, while `salarystructure` below repeats them for one
   * employee with a month and a year. A component added to one has to be declared in the other as
   * well if it is to be carried over.
   */
  salarystructuregroups: {
    designation: Picked<'products'>
    workingHrs: Amount
    wagesOn: Choice<Options['wagesOn']>
    basicSalary: Amount
    hra: Amount
    conveyance: Amount
    da: Amount
    uniform: Amount
    washing: Amount
    tea: Amount
    food: Amount
    shoe: Amount
    gratuity: Amount
    bonusPolicy: Choice<Options['bonusPolicy']>
    bonus: Amount
    bonusPercentage: Amount
  }
  salarystructure: {
    month: Choice<Options['month']>
    /**
     * Years stay `string` on purpose: the list gets longer, and a union of its ids would make
     * these types outdated. The compiler therefore does not catch a mistyped year, in contrast to
     * `month`.
     */
    year: Choice<string>
    workingHrs: Amount
    employeeId: Picked<'employees'>
    wagesOn: Choice<Options['wagesOn']>
    basicSalary: Amount
    hra: Amount
    conveyance: Amount
    da: Amount
    uniform: Amount
    washing: Amount
    tea: Amount
    food: Amount
    shoe: Amount
    gratuity: Amount
    bonusPolicy: Choice<Options['bonusPolicy']>
    bonus: Amount
    bonusPercentage: Amount
  }
  contracts: {
    /**
     * A number, not a picker, so the types offer no way from here to the fields of `quotations`;
     * the record has to be looked up by other means.
     */
    quotationId: Amount
    customerId: Picked<'partners'>
    contractPeriod: Period
    workOrderNo: Text
    professionalTaxPolicy: Choice<Options['professionalTaxPolicy']>
    professionalTax: Amount
    /**
     * An on/off value here, but an `Amount` under the same id in `payslips`. Copying it across
     * does not give a sum.
     */
    lwfDeduction: Switch
    serviceChargeRate: Amount
    serviceTaxToBePaidByCustomer: Choice<Options['serviceTaxToBePaidByCustomer']>
    payrollDaysPolicy: Choice<Options['payrollDaysPolicy']>
    payrollDays: Amount
    pfDeduct: Switch
    pfPolicy: Switch
    pfPercentage: Amount
    pfAmount: Amount
    esiDeduct: Switch
    esiExceed: Switch
    esiEmpPercentage: Amount
    esiPolicy: Switch
    esiAmount: Amount
    attendancePolicy: Choice<Options['attendancePolicy']>
    monthlyRateSwitch: Switch
    esiPolicyId: Picked<'esiPolicyMap'>
    /**
     * The count of a line is `qty`; the test makes sure that `quantity` is refused. The
     * `designation` of a new line can be handed over as an object with just an id.
     */
    contractItems: Lines<{
      /**
       * `Undeclared` marks a value for which no declaration gives a shape: either the path is
       * listed among the undeclared values or the field is hidden. Listed paths are put before the
       * declared fields. Once a visible field with this id is declared, its type takes over.
       */
      shiftPeriod: Undeclared
      workingHrs: Undeclared
      locationCode: Choice<string>
      designation: Picked<'products'>
      shiftCode: Choice<string>
      salarystructureGroupId: Picked<'salarystructuregroups'>
      /**
       * The same picker also exists on the contract itself, so a line can name a different policy
       * from its contract. Nothing in the types says which of the two goes first.
       */
      esiPolicyId: Picked<'esiPolicyMap'>
      qty: Amount
      uom: Choice<Options['uom']>
      monthlyRate: Amount
      dailyRate: Amount
      amount: Amount
      from: Day
      oldRate: Amount
      overtimeRate: Amount
      overtimeOldRate: Amount
      dailyOldRate: Amount
      dailyOvertimeRate: Amount
      /**
       * Spelt with a short prefix, unlike `dailyOldRate` and `dailyOvertimeRate`. Code that builds
       * these keys from a pattern would miss it.
       */
      dOvertimeOldRate: Amount
      pfDeduction: Switch
      esiDeduction: Switch
    }>
    showEscalation: Switch
    /**
     * One line per month and year. The month is a checked option id such as '04', the year any
     * string.
     */
    workingDaysItems: Lines<{
      month: Choice<Options['month']>
      year: Choice<string>
      workingDays: Amount
    }>
    gstInItems: Lines<{
      /**
       * Chosen here, but typed in as text in the `gstInItems` of `partners`. Comparing both means
       * comparing this choice's id with that text.
       */
      gstIn: Choice<string>
      locationCode: Choices<string>
    }>
    pfDeductionInvoice: Switch
    esiDeductionInvoice: Switch
  }
  allocation: {
    contractId: Picked<'contracts'>
    customerId: Picked<'partners'>
    locationCode: Text
    designation: Picked<'products'>
    employeeId: Picked<'employees'>
    /**
     * A list of lines in spite of its name, not a `Period`: each line has its own shift, and its
     * days are in `min` and `max`.
     */
    allocationPeriod: Lines<{
      shiftTime: Undeclared
      shiftCode: Text
      shiftType: Choice<Options['shiftType']>
      inTime: Choice<Options['timeSlot']>
      outTime: Choice<Options['timeSlot']>
      min: Day
      max: Day
    }>
  }
  attendance: {
    attendanceExceptionType: Undeclared
    contractId: Picked<'contracts'>
    customerId: Picked<'partners'>
    locationCode: Text
    shiftCode: Text
    employeeId: Picked<'employees'>
    designation: Picked<'products'>
    shiftType: Choice<Options['shiftType']>
    /**
     * The ids overlap with those of `leaveType` but are not the same set: 'LWP' exists only there,
     * 'P', 'R' and 'H' only here. Passing a leave type on as attendance needs a mapping.
     */
    attendanceType: Choice<Options['attendanceType']>
    inTime: Choice<Options['timeSlot']>
    outTime: Choice<Options['timeSlot']>
  }
  attendancesheets: {
    /**
     * The data of the sheet has no declared shape, so the compiler cannot vouch for what is read
     * out of it. The totals further down are ordinary amounts.
     */
    attendanceData: Undeclared
    contractId: Picked<'contracts'>
    contractHrs: Amount
    customerId: Picked<'partners'>
    locationCode: Text
    employeeId: Picked<'employees'>
    designation: Picked<'products'>
    month: Choice<Options['month']>
    year: Choice<string>
    workingDays: Amount
    workingHrs: Amount
    overtimeHrs: Amount
    overtimeDays: Amount
    attendanceDays: Amount
    netAttendanceDays: Amount
  }
  advance: {
    employeeId: Picked<'employees'>
    month: Choice<Options['month']>
    year: Choice<string>
    advance: Amount
    emi: Amount
  }
  reimbursements: {
    employeeId: Picked<'employees'>
    month: Choice<Options['month']>
    year: Choice<string>
    bonus: Amount
    lta: Amount
    otherIncome: Amount
  }
  arrears: {
    /**
     * Two pairs of month and year stand side by side, `arrearMonth` with `arrearYear` and `month`
     * with `year`. Both months have the same union, so the compiler does not notice when they are
     * swapped.
     */
    arrearMonth: Choice<Options['arrearMonth']>
    arrearYear: Choice<string>
    month: Choice<Options['month']>
    year: Choice<string>
    noOfInstallments: Amount
    employeeId: Picked<'employees'>
    contractId: Picked<'contracts'>
    locationCode: Text
    designation: Picked<'products'>
    basicSalary: Amount
    hra: Amount
    conveyance: Amount
    da: Amount
    uniform: Amount
    washing: Amount
    tea: Amount
    food: Amount
    shoe: Amount
    gratuity: Amount
    bonus: Amount
  }
  deductions: {
    employeeId: Picked<'employees'>
    month: Choice<Options['month']>
    year: Choice<string>
    penalty: Amount
    otherDeductions: Amount
  }
  payslips: {
    payslipStatus: Choice<Options['payslipStatus']>
    /**
     * The ids are 'regular' and 'arrear', while `invoiceCategory` says 'arrears' with an s. The
     * two cannot be compared directly.
     */
    payslipType: Choice<Options['payslipType']>
    month: Choice<Options['month']>
    year: Choice<string>
    arrearMonth: Choice<Options['arrearMonth']>
    arrearYear: Choice<string>
    employeeId: Picked<'employees'>
    designation: Picked<'products'>
    workingHrs: Amount
    workingDays: Amount
    attendanceDays: Amount
    overtimeHrs: Amount
    ncpDays: Amount
    basicSalary: Amount
    hra: Amount
    conveyance: Amount
    da: Amount
    overtime: Amount
    bonus: Amount
    uniform: Amount
    washing: Amount
    tea: Amount
    food: Amount
    shoe: Amount
    otherIncome: Amount
    totalEarnings: Amount
    pf: Amount
    esi: Amount
    advance: Amount
    lwfDeduction: Amount
    professionalTax: Amount
    incomeTax: Amount
    otherDeductions: Amount
    totalDeductions: Amount
    netSalary: Amount
    gratuity: Amount
    /**
     * Holds 'yes' or 'no', not a switch like `pfDeduct` in `employees`. Both ids are non-empty
     * strings, so testing the id for truth would take 'no' as set; compare it with 'yes'.
     */
    deductPf: Choice<Options['deductPf']>
    deductEsi: Choice<Options['deductEsi']>
    grossSalary: Amount
    overtimeSalary: Amount
    projectedEpsSalary: Amount
    epsSalary: Amount
    projectedEsiSalary: Amount
    esiSalary: Amount
    employerEps: Amount
    employerPf: Amount
    employerTotalPfContribution: Amount
    pfAdminCharges: Amount
    edliContribution: Amount
    edliAdminCharges: Amount
    netPfContribution: Amount
    employerEsic: Amount
    netEsicContribution: Amount
    employerLwfDeduction: Amount
    /**
     * Repeats many pay components of the payslip for single contracts. The types do not link the
     * sums of the lines to the totals above, so code that changes a line must see to the totals
     * itself.
     */
    contractSalaryItems: Lines<{
      workingDays: Undeclared
      wagesOn: Undeclared
      salarystructure: Undeclared
      /**
       * Undeclared as a column although the payslip has an `Amount` of the same name. The same
       * holds for `advance`, `otherDeductions`, `incomeTax` and `workingDays`.
       */
      otherIncome: Undeclared
      advance: Undeclared
      otherDeductions: Undeclared
      incomeTax: Undeclared
      contractId: Picked<'contracts'>
      customerId: Picked<'partners'>
      locationCode: Text
      designation: Picked<'products'>
      workingHrs: Amount
      attendanceDays: Amount
      overtimeHrs: Amount
      basicSalary: Amount
      hra: Amount
      conveyance: Amount
      da: Amount
      uniform: Amount
      washing: Amount
      tea: Amount
      food: Amount
      shoe: Amount
      bonus: Amount
      bonusPolicy: Choice<Options['bonusPolicy']>
      overtime: Amount
      overtimeSalary: Amount
      totalEarnings: Amount
      pf: Amount
      esi: Amount
      lwfDeduction: Amount
      employerLwfDeduction: Amount
      professionalTax: Amount
      totalDeductions: Amount
      netSalary: Amount
      gratuity: Amount
    }>
  }
  invoices: {
    /**
     * In other folders `state` is a choice from a list, but here no declaration gives its shape,
     * so the list of states does not check it.
     */
    state: Undeclared
    month: Choice<Options['month']>
    year: Choice<string>
    quarter: Choice<Options['quarter']>
    invoiceNo: Text
    workingDays: Amount
    serviceTaxToBePaidByCustomer: Choice<Options['serviceTaxToBePaidByCustomer']>
    customerId: Picked<'partners'>
    contractId: Picked<'contracts'>
    cgstIn: Choice<string>
    cBillingState: Choice<string>
    generateArrear: Switch
    arrearMonth: Choice<Options['arrearMonth']>
    arrearYear: Choice<string>
    expectedAttendance: Switch
    printPreviewTemplate: Picked<'printTemplate'>
    invoiceCategory: Choice<Options['invoiceCategory']>
    useWorkingDays: Switch
    businessLocationId: Choice<string>
    invContractItems: Lines<{
      /**
       * Written for the path that ends in "*", meaning any further column. TypeScript demands that
       * the named columns below fit the index type too, and a mistyped column name is not refused
       * in this list, unlike in `contractItems`.
       */
      [id: string]: Undeclared
      locationCode: Choice<string>
      designation: Picked<'products'>
      workingHrs: Amount
      salarystructureGroupId: Picked<'salarystructuregroups'>
      qty: Amount
      expectedUnitDays: Amount
      expectedAttendanceDays: Amount
      expectedOvertimeHrs: Amount
    }>
    invoiceItems: Lines<{
      description: Text
      designation: Picked<'products'>
      locationCode: Choice<string>
      workingHrs: Amount
      salarystructureGroupId: Picked<'salarystructuregroups'>
      qty: Amount
      uom: Choice<Options['uom']>
      monthlyRate: Amount
      overtimeAmt: Amount
      dailyRate: Amount
      overtimeRate: Amount
      attendanceDays: Amount
      overtimeHrs: Amount
      totalDays: Amount
      attendanceAmount: Amount
      overtimeAmount: Amount
      amount: Amount
      hsnCode: Text
      sacCode: Text
      /**
       * The lines use `gst`, `cgst`, `sgst` and `igst` with a separate `gstAmt`, while the invoice
       * has `cgstAmt`, `sgstAmt` and `igstAmt`. The keys of lines and totals therefore do not
       * match one to one.
       */
      gst: Amount
      cgst: Amount
      sgst: Amount
      igst: Amount
      gstAmt: Amount
      serviceCharge: Amount
      otherTaxes: Amount
      otherTaxAmt: Amount
      totalPayable: Amount
    }>
    totalProductsAmount: Amount
    serviceChargeRate: Amount
    serviceCharge: Amount
    totalProductsAmountAfterServiceCharge: Amount
    serviceTax: Amount
    gstAmt: Amount
    cgstAmt: Amount
    sgstAmt: Amount
    igstAmt: Amount
    otherTaxAmt: Amount
    swachhBharatCess: Amount
    kkCess: Amount
    totalTaxesAmount: Amount
    invoiceAmount: Amount
    netPayable: Amount
    invoiceType: Choice<Options['invoiceType']>
  }
  orders: {
    distributorId: Picked<'partners'>
    orderNo: Text
    orderItems: Lines<{
      productId: Picked<'products'>
      productQty: Amount
      productRate: Amount
      productValue: Amount
    }>
    orderAmount: Amount
    dispatchedItems: Lines<{
      dispatchedDate: Day
      dispatchedProduct: Picked<'products'>
      dispatchedQty: Amount
    }>
    payments: Lines<{
      paymentDate: Day
      paymentAmount: Amount
    }>
    outstandingAmount: Amount
  }
  pendingtxns: NoFields
  notifications: NoFields
  quotations: {
    quotationStatus: Choice<Options['quotationStatus']>
    quotationNo: Text
    customerId: Picked<'partners'>
    quotationType: Choice<Options['quotationType']>
    /**
     * Belongs with the 'withSSG' id of `quotationType`, as the next list does with 'withoutSSG'.
     * The type holds both lists whatever the type of quotation, so the choice between them is left
     * to the code that reads it.
     */
    quotationItemsWithSSG: Lines<{
      salarystructure: Undeclared
      esiSalary: Undeclared
      esiRate: Undeclared
      esiCharges: Undeclared
      epfCharges: Undeclared
      edliCharges: Undeclared
      pfAdminCharges: Undeclared
      locationCode: Choice<string>
      designation: Picked<'products'>
      shiftCode: Choice<string>
      salarystructureGroupId: Picked<'salarystructuregroups'>
      qty: Amount
      monthlyRate: Amount
      amount: Amount
      relievingCharges: Amount
      from: Day
      totalProductsAmountAfterRelievingCharges: Amount
      serviceChargeRate: Amount
      serviceCharge: Amount
      totalProductsAmountAfterServiceCharge: Amount
    }>
    /**
     * Has no group, relieving or service charge columns. Code that handles both lists can count
     * only on the columns they share, such as `qty`, `monthlyRate` and `amount`.
     */
    quotationItemsWithoutSSG: Lines<{
      locationCode: Choice<string>
      designation: Picked<'products'>
      shiftCode: Choice<string>
      qty: Amount
      monthlyRate: Amount
      amount: Amount
      from: Day
    }>
  }
  inventoryAdjustments: {
    adjustmentType: Choice<Options['adjustmentTypes']>
    issueNo: Text
    issueDate: Day
    /**
     * Picks a record of the same folder: `adjustmentType` is either 'issue' or 'return', and both
     * kinds are kept here with their fields side by side.
     */
    inventoryIssue: Picked<'inventoryAdjustments'>
    returnNo: Text
    recoverable: Switch
    recoverableMonths: Amount
    returnDate: Day
    employeeId: Picked<'employees'>
    beltNoPicker: Picked<'recruitment'>
    items: Lines<{
      productId: Picked<'products'>
      stockInHand: Amount
      uom: Choice<Options['uom']>
      productSellPrice: Amount
      productQty: Amount
      description: Text
      amount: Amount
    }>
    totalAmount: Amount
    totalQty: Amount
    resaonToReturn: Text
    issueStatus: Choice<Options['invAdjIssueStatus']>
    returnStatus: Choice<Options['invAdjReturnStatus']>
  }
  purchase: {
    purchaseType: Choice<Options['purchaseTypes']>
    /**
     * Orders and returns share this folder as well, told apart by `purchaseType`. Each has its own
     * status field with its own list, so 'received' is valid for `orderStatus` but not for
     * `returnStatus`.
     */
    purchaseOrder: Picked<'purchase'>
    invoiceTo: Text
    invoiceNo: Text
    shipTo: Text
    poNo: Text
    poDate: Day
    prDate: Day
    referenceNo: Text
    referenceDate: Day
    paymentTerm: Choice<Options['paymentTerms']>
    deliverySchedule: Day
    paymentMode: Choice<Options['paymentModes']>
    returnToLocation: Text
    shipVia: Text
    supplier: Picked<'partners'>
    items: Lines<{
      /**
       * No shape is declared for the rate in these lines, while `tax` and `amount` are numbers. In
       * `products` the rate is a choice of numeric ids.
       */
      gst: Undeclared
      totalTaxes: Undeclared
      productId: Picked<'products'>
      stockInHand: Amount
      uom: Choice<Options['uom']>
      productPurchasePrice: Amount
      productQty: Amount
      description: Text
      tax: Amount
      amount: Amount
    }>
    totalQty: Amount
    totalTax: Amount
    totalAmount: Amount
    reasonReturn: Text
    orderStatus: Choice<Options['purchaseOrderStatus']>
    returnStatus: Choice<Options['purchaseReturnStatus']>
  }
  media: {
    /**
     * The files themselves are here. A field of type `Picked<'media'>` gives such a record, and
     * one more step to this field is needed to reach them.
     */
    mediaFileAttached: Files
  }
  printTemplate: {
    folderList: Text
    printPreviewTemplate: Text
  }
  leaves: {
    employeeId: Picked<'employees'>
    leaveType: Choice<Options['leaveType']>
    leavePeriod: Period
    leaveStatus: Choice<Options['leaveStatus']>
  }
  uploadData: {
    fileName: Text
    /**
     * A folder id kept as mere text, so it is neither checked against the keys of `FolderFields`
     * nor followed like a picker.
     */
    doctypeId: Text
    uploadDate: Day
    uploadTime: Text
    uploadStatus: Text
    isRollBack: Switch
    rollBackDate: Day
    rollBackTime: Text
    uploadEmployeeId: Picked<'employees'>
    rollEmployeeId: Picked<'employees'>
    rollBackStatus: Text
  }
  district: {
    districtCode: Undeclared
    districtName: Text
    /**
     * Shares the list of `state` under another field id, so the two can be compared without
     * conversion.
     */
    stateName: Choice<Options['state']>
    countryName: Text
  }
  businesspolicy: {
    definition: Text
  }
  esiPolicyMap: {
    esicExpr: Text
  }
  AV: {
    timestamp: Undeclared
    avStatus: Choice<Options['avStatus']>
    customerId: Picked<'partners'>
    locationCode: Choice<string>
    shiftCode: Choice<string>
    employeeId: Picked<'employees'>
    /**
     * Files are held directly here and in `photoevidence`, whereas `photo` in `partners`,
     * `recruitment` and `addressbook` picks a `media` record. Code for one kind does not fit the
     * other.
     */
    photo: Files
    location: Position
  }
  photoevidence: {
    photo: Files
    location: Position
    customer: Picked<'partners'>
  }
  groups: {
    /**
     * Options of a radio field are written in place and do not enter `Options`. The `tracking` of
     * an employee is a switch, so the two values need translating.
     */
    tracking: OneOf<'enforced' | 'optional'>
    trackingTimeRange: Period
  }
  devices: {
    deviceAvailable: Switch
    deviceIssuedTo: Picked<'employees'>
  }
  /**
   * Only the custom part is listed here; the address, the contacts and the rest are under the same
   * key in `OwnValues`.
   */
  addressbook: {
    locationMarker: Marks
    gpsUserTrackingEnabled: Switch
    photo: Picked<'media'>
    logo: Picked<'media'>
  }
}

/** Values that some kinds of folders hold beside their fields. */
export type OwnValues = {
  groups: {
    groupLeaderId: Choice<string>
  }
  addressbook: {
    businessId: Undeclared
    groups: Choices<string>
    status: Choice<string>
    mobileCountryId: Choice<number>
    mobile: Text
    address1: Text
    address2: Text
    city: Text
    /**
     * No named list came with this field, so any string passes, unlike the `state` of `partners`.
     * A value copied from here to there has to be checked against the list first.
     */
    state: Choice<string>
    countryId: Choice<number>
    zipcode: Text
    phone: Text
    fax: Text
    emailId: Text
    websiteUrl: Text
    contacts: Lines<{
      /**
       * `name` can appear here because the fields common to all records are left out only at the
       * top of a folder, not among the columns of a list.
       */
      name: Text
      contactDesignation: Text
      mobileCountryId: Choice<number>
      mobile: Text
      emailId: Text
      optins: Undeclared
    }>
  }
}

/** The ids of options by the name of their list. */
export type Options = {
  gender: 'M' | 'F'
  nationality: 'Indian' | 'Nepalese' | 'Bhutanese' | 'Other'
  state: 'Andaman and Nicobar Islands' | 'Andhra Pradesh' | 'Arunachal Pradesh' | 'Assam' | 'Bihar' | 'Chandigarh' | 'Chhattisgarh' | 'Dadra and Nagar Haveli' | 'Daman and Diu' | 'Delhi' | 'Goa' | 'Gujarat' | 'Haryana' | 'Himachal Pradesh' | 'Jammu and Kashmir' | 'Jharkhand' | 'Karnataka' | 'Kerala' | 'Lakshadweep' | 'Madhya Pradesh' | 'Maharashtra' | 'Manipur' | 'Meghalaya' | 'Mizoram' | 'Nagaland' | 'Odisha' | 'Punducherry' | 'Punjab' | 'Rajasthan' | 'Sikkim' | 'Tamil Nadu' | 'Telangana' | 'Tripura' | 'Uttar Pradesh' | 'Uttarakhand' | 'West Bengal'
  relationshipWithMember: 'F' | 'H'
  /**
   * Short ids mean something only within their own list: 'M' also occurs in `gender` and
   * `maritalStatus`, and 'D' in `reasonOfLeavingForPf`. The compiler accepts such a letter in any
   * of them, so keep the list in mind when passing ids on.
   */
  qualification: 'N' | 'M' | 'S' | 'G' | 'P' | 'D' | 'T' | 'I'
  maritalStatus: 'U' | 'M' | 'W' | 'D'
  employeeType: 'dailyWager' | 'regular'
  department: 'worker' | 'operations' | 'administration' | 'accounts' | 'sales'
  reasonOfLeavingForPf: 'C' | 'S' | 'R' | 'D' | 'P'
  /**
   * Digits in quotes: the ids are strings and have gaps, so neither the number 2 nor '8' is
   * accepted.
   */
  reasonOfLeavingForEsi: '2' | '3' | '4' | '5' | '6' | '7' | '10' | '12' | '13'
  weeklyRestPolicy: 'none' | 'everySunday' | 'everyMonday' | 'everyTuesday' | 'everyWednesday' | 'everyThursday' | 'everyFriday' | 'everySaturday'
  partnerGroups: 'customers' | 'distributors' | 'suppliers' | 'buyers'
  /**
   * Four digits in steps of 30, so '0060' follows '0030' and '0100' is no member; reading the id
   * as hours and minutes would be wrong. The 48 steps make 1440, as many as a day has minutes.
   * Thanks to the leading zeros, sorting as text gives the order of the numbers.
   */
  timeSlot: '0000' | '0030' | '0060' | '0090' | '0120' | '0150' | '0180' | '0210' | '0240' | '0270' | '0300' | '0330' | '0360' | '0390' | '0420' | '0450' | '0480' | '0510' | '0540' | '0570' | '0600' | '0630' | '0660' | '0690' | '0720' | '0750' | '0780' | '0810' | '0840' | '0870' | '0900' | '0930' | '0960' | '0990' | '1020' | '1050' | '1080' | '1110' | '1140' | '1170' | '1200' | '1230' | '1260' | '1290' | '1320' | '1350' | '1380' | '1410'
  attendancePolicy: 'presentUnlessMarkedAbsent' | 'absentUnlessMarkedPresent'
  payrollDaysPolicy: 'daysOfMonthExceptFourRestDaysAndHolidays' | 'daysOfMonthExceptWeeklyRestDaysAndHolidays' | 'daysOfMonthExceptFourRestDays' | 'daysOfMonthExceptWeeklyRestDays' | 'daysOfMonth' | 'flatNumberOfPayrollDaysEveryMonth'
  productType: 'inventory' | 'nonInventory' | 'services'
  category: 'manPower' | 'uniforms' | 'equipment' | 'consumables' | 'other'
  subCategory: 'worker' | 'supervisor' | 'manager' | 'other'
  /**
   * Upper and lower case are part of the id: 'Box' matches, 'box' does not.
   */
  uom: 'Head' | 'Sqft' | 'piece' | 'Box' | 'kg'
  /**
   * The ids were declared as numbers and so are written without quotes. The 0 is a valid choice,
   * so a test for truth on the id would wrongly treat it as not chosen.
   */
  gst: 0 | 5 | 12 | 18 | 28
  recruitmentStatus: 'applied' | 'approved' | 'rejected'
  bloodGroup: 'o+' | 'o-' | 'a+' | 'a-' | 'b+' | 'b-' | 'ab+' | 'ab-'
  permanentState: 'Andaman and Nicobar Islands' | 'Andhra Pradesh' | 'Arunachal Pradesh' | 'Assam' | 'Bihar' | 'Chandigarh' | 'Chhattisgarh' | 'Dadra and Nagar Haveli' | 'Daman and Diu' | 'Delhi' | 'Goa' | 'Gujarat' | 'Haryana' | 'Himachal Pradesh' | 'Jammu and Kashmir' | 'Jharkhand' | 'Karnataka' | 'Kerala' | 'Lakshadweep' | 'Madhya Pradesh' | 'Maharashtra' | 'Manipur' | 'Meghalaya' | 'Mizoram' | 'Nagaland' | 'Odisha' | 'Punducherry' | 'Punjab' | 'Rajasthan' | 'Sikkim' | 'Tamil Nadu' | 'Telangana' | 'Tripura' | 'Uttar Pradesh' | 'Uttarakhand' | 'West Bengal'
  memberOfUnion: 'no' | 'yes'
  hairColor: 'black' | 'light brown' | 'dark brown' | 'burgundy' | 'red' | 'white'
  eyeColor: 'blue' | 'brown' | 'gray' | 'green' | 'silver' | 'amber'
  complexion: 'fair' | 'brown' | 'wheatish' | 'dark'
  gunmanCategory: 'exServiceman' | 'civilian'
  wagesOn: 'MonthlyBasis' | 'DailyBasis'
  bonusPolicy: 'na' | 'monthly' | 'quarterly' | 'halfYearly' | 'yearly'
  /**
   * Always two digits, so a month number must be padded before use: 4 becomes '04', and '4' is
   * refused. `quarter` has no such padding.
   */
  month: '01' | '02' | '03' | '04' | '05' | '06' | '07' | '08' | '09' | '10' | '11' | '12'
  professionalTaxPolicy: 'na' | 'fixedAmount' | 'stateSlabs'
  serviceTaxToBePaidByCustomer: 'no' | 'yes'
  shiftType: 'regular' | 'overtime'
  attendanceType: 'P' | 'A' | 'PL' | 'CL' | 'SL' | 'R' | 'H'
  arrearMonth: '01' | '02' | '03' | '04' | '05' | '06' | '07' | '08' | '09' | '10' | '11' | '12'
  payslipStatus: 'created' | 'approved'
  payslipType: 'regular' | 'arrear'
  deductPf: 'yes' | 'no'
  deductEsi: 'yes' | 'no'
  quarter: '1' | '2' | '3' | '4'
  invoiceCategory: 'regular' | 'arrears'
  invoiceType: 'taxInvoice' | 'billOfSupply'
  quotationStatus: 'pending' | 'approved' | 'rejected'
  quotationType: 'withSSG' | 'withoutSSG'
  adjustmentTypes: 'issue' | 'return'
  invAdjIssueStatus: 'review' | 'rejected' | 'issued'
  invAdjReturnStatus: 'pending' | 'rejected' | 'returned'
  purchaseTypes: 'purchaseOrder' | 'purchaseReturn'
  paymentTerms: 'na' | 'advance' | 'onDelivery' | 'days15' | 'days30' | 'days45' | 'days60'
  paymentModes: 'cash' | 'cheque' | 'bankTransfer' | 'upi' | 'card'
  purchaseOrderStatus: 'review' | 'rejected' | 'approved' | 'received' | 'returned'
  purchaseReturnStatus: 'pending' | 'rejected' | 'approved'
  leaveType: 'PL' | 'CL' | 'SL' | 'LWP' | 'A'
  leaveStatus: 'created' | 'approved' | 'rejected'
  avStatus: 'applied' | 'approved' | 'rejected'
}
