import { operator } from './operator'

interface Term {
  title: string
  /** Paragraphs, and lists of points. */
  text: (string | string[])[]
  /** Set in capitals, as the law wants it for what limits a right. */
  isLoud?: true
}

/** Whoever operates Brixholm has his lawyer read them. */
export const termsOfUse: Term[] = [
  {
    title: 'The service',
    text: [`Brixholm is operated by ${operator.company} ("we"). These terms apply to everybody who uses its app or website ("you").`],
  },
  {
    title: 'Agreement',
    text: [
      'By signing up or signing in you accept these terms. If you do not accept them, do not use Brixholm.',
      'Your business may have an agreement of its own with us. Where the two differ, that agreement holds.',
    ],
  },
  {
    title: 'Who may use it',
    text: ['You may use Brixholm if you may conclude contracts by the law of your country, or if your business has given you an account.'],
  },
  {
    title: 'Your account',
    text: [
      'An account belongs to one person.',
      [
        'Keep your password to yourself.',
        'Do not sign in with the account of somebody else.',
        'Tell your office at once when your phone is lost.',
      ],
    ],
  },
  {
    title: 'Businesses and administrators',
    text: [
      'Administrators act for their business. They decide who gets an account, who sees which records, and what is shared with partners.',
    ],
  },
  {
    title: 'What you may not do',
    text: [
      [
        'enter what you know to be wrong, such as the attendance of somebody who was not there',
        'look at or change records that are not meant for you',
        'disturb the service, or look for ways around its protection',
        'use it for anything that the law forbids',
      ],
    ],
  },
  {
    title: 'Your data',
    text: ['What you and your business enter stays yours. We store and process it to provide the service, and for nothing else.'],
  },
  {
    title: 'Data about other people',
    text: ['Enter personal data of others only where your work requires it and the law permits it. Your business answers for this.'],
  },
  {
    title: 'Photos and positions',
    text: [
      'Some duties are recorded with a photo and a position. Your business has to tell you which, and why.',
      'Take photos of other people only with their consent, or where your duty requires it.',
    ],
  },
  { title: 'Privacy', text: ['The Privacy Policy tells what is stored about you and who sees it. It is part of these terms.'] },
  {
    title: 'Sharing with partners',
    text: [
      'A business can share folders with other businesses. What a partner has read or copied cannot be taken back by ending the sharing.',
    ],
  },
  {
    title: 'Fees',
    text: ['What the service costs stands in the agreement with your business. People who only have an account there pay nothing to us.'],
  },
  {
    title: 'Pay, taxes and registers',
    text: [
      'Brixholm computes pay, deductions and registers from the records and rates that your business keeps.',
      'Your business has to check the results, and answers for them towards its employees and the authorities.',
    ],
  },
  {
    title: 'Software and marks',
    text: [
      'The software, its texts and the name Brixholm belong to us or to those who have licensed them to us. Using the service gives no other right to them.',
    ],
  },
  {
    title: 'Links and other services',
    text: ['Maps, videos and links may come from other providers. Their own terms apply there.'],
  },
  {
    title: 'Changes and interruptions',
    text: ['We improve the service all the time. Now and then it has to rest for maintenance, of which we tell in advance where we can.'],
  },
  {
    title: 'Disclaimer of warranties',
    isLoud: true,
    text: ['The service is provided as it is. As far as the law permits, we do not warrant that it is free of faults or always available.'],
  },
  {
    title: 'Limitation of liability',
    isLoud: true,
    text: [
      'As far as the law permits, we are not liable for indirect damage, lost profit or lost data.',
      'Nothing in these terms limits a liability that the law does not let us limit.',
    ],
  },
  {
    title: 'End of use',
    text: [
      'You can stop using Brixholm at any time. Your business can close your account.',
      'We may close an account that breaks these terms. Before that we tell its business, unless waiting would do harm.',
    ],
  },
  {
    title: 'Changes of these terms, and the law',
    text: ['When these terms change, the new text stands on this page before it applies. The law of India applies.'],
  },
]
