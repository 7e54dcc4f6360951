/** Who runs this installation, as the information pages name him. These are examples: enter your own. */
export const operator = {
  company: 'Brixholm Software',
  supportAddress: 'support@brixholm.example',
  careersAddress: 'careers@brixholm.example',
  offices: [
    { company: 'Brixholm Software', lines: ['1 Example Road', 'Bengaluru 560001', 'India'], telephone: '+91 80 0000 0000' },
    { company: 'Brixholm Services', lines: ['2 Example Street', 'New Delhi 110001', 'India'], telephone: '+91 11 0000 0000' },
  ],
}
