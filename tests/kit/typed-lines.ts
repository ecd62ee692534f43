/** The moment at which the lines below are typed: a Wednesday, at ten. */
export const typedAt = '2026-10-14T10:00:00Z';

/** A line with what it gives: the name, the days and times, and how it repeats. */
type Read = readonly [line: string, read: string];

/** Tasks as people type them. */
export const typedTasks: readonly Read[] = [
  // one day
  ['Call mum tmrw', 'Call mum | 10-15'],
  ['Pay rent next fri', 'Pay rent | 10-23'],
  ['Fix gutter friday next week', 'Fix gutter | 10-23'],
  ['Report due friday', 'Report | 10-16'],
  ['Pay invoice no later than friday', 'Pay invoice | 10-16'],
  ['Cancel trial before the 20th', 'Cancel trial | 10-20'],
  ['Call mum the day after tomorrow', 'Call mum | 10-16'],
  ['Call mum a week from friday', 'Call mum | 10-23'],
  ['Lunch a week on saturday', 'Lunch | 10-24'],
  ['Water plants in two weeks', 'Water plants | 10-28'],
  ['Dinner with Anna 24/10', 'Dinner with Anna | 10-24'],
  ['Haircut 23.10. 15:30', 'Haircut | 10-23 15:30'],
  ['Scaffold down by wed 21 oct', 'Scaffold down | 10-21'],
  ['Renew licence by 3 nov 2027', 'Renew licence | 2027-11-03'],
  ['Book refresher before end of november', 'Book refresher | 11-30'],
  ['CALL BANK TOMORROW 9AM!!!', 'CALL BANK | 10-15 09:00'],

  // times and lengths
  ['Pick up kids at quarter to 5', 'Pick up kids | 10-14 16:45'],
  ['Train at 15h30', 'Train | 10-14 15:30'],
  ['Set alarm for 6:45 tomorrow', 'Set alarm | 10-15 06:45'],
  ['Dress in black, fri 7pm', 'Dress in black | 10-16 19:00'],
  ['Dinner friday at 8', 'Dinner | 10-16 20:00'],
  ['Breakfast friday at 6', 'Breakfast | 10-16 06:00'],
  ['Study from 9 to 12 tomorrow', 'Study | 10-15 09:00 180m'],
  ['Write report 45m tomorrow 10am', 'Write report | 10-15 10:00 45m'],
  ['Write report 1,5h', 'Write report | 90m'],
  ['Write report for an hour', 'Write report | 60m'],
  ['Fast for 16h', 'Fast | 960m'],

  // repetitions
  ['Send invoices on the last day of every month', 'Send invoices | 10-31 | Every month on the last day'],
  ['Pay rent 1st of each month', 'Pay rent | 11-01 | Every month on the 1st'],
  ['Pay cleaner by the 15th every month', 'Pay cleaner | 10-15 | Every month on the 15th'],
  ['Lunch every first monday of the month', 'Lunch | 11-02 | Every month on the first Monday'],
  ['Uniforms every other friday', 'Uniforms | 10-16 | Every 2 weeks on Friday'],
  ['Bins every 2 weeks on mon and wed', 'Bins | 10-14 | Every 2 weeks on Monday and Wednesday'],
  ['Bins every two weeks', 'Bins | 10-14 | Every 2 weeks'],
  ['Pay VAT every quarter', 'Pay VAT | 10-14 | Every 3 months'],
  ['Flowers for Jo every June 5', 'Flowers for Jo | 2027-06-05 | Every year'],
  ['Gym on Mondays and Thursdays', 'Gym | 10-15 | Every Monday and Thursday'],
  ['Piano mondays 5pm', 'Piano | 10-19 17:00 | Every Monday'],
  ['Stand-up mon-fri 9:15', 'Stand-up | 10-14 09:15 | Every weekday'],
  ['Backup every night at 11', 'Backup | 10-14 23:00 | Every day'],
  ['Take pills every day for 10 days', 'Take pills | 10-14 | Every day, 10 times'],
  ['Water plants every 3 days until 24 dec', 'Water plants | 10-14 | Every 3 days, until 2026-12-24'],
  ['Change sheets every 2 weeks starting next monday', 'Change sheets | 10-19 | Every 2 weeks'],
  ['Review last week every monday', 'Review last week | 10-19 | Every Monday'],
];

/** Lines that are nothing but the name of a task, or that ask for more than a task can do. */
export const plainTasks: readonly string[] = [
  // names and numbers
  'Read May Sarton',
  'Ask April about lunch',
  'Book Sat Nav',
  'Buy TV on Black Friday',
  'Watch The Day After Tomorrow',
  'Listen to Manic Monday',
  'May 4th be with you',
  'Swim 500m',
  'Run 10k in 50 min',
  'Revise week 3',
  'Measure room 12',
  'Answer mails 24/7',
  'Watch 9 to 5',
  'Read pages 10-20',
  'Bake cake at 180',
  'Pay 12.50 to Max',
  'Call 0900 123456',
  "Email today's notes to Kim",
  'Plan next week',

  // only half of it could be read
  'Water plants every day except sunday',
  'Water plants every day next week',
  'Water plants every 2-3 days',
  'Take pills 3 times a day',
  'Insulin 4x daily',
  'Return mixer within 48 hours',
  'Clean gutters every spring at 9',
  'Feed cat at 8am and 6pm',
  'Compare prices today vs tomorrow',
  'Move dentist from monday to friday',
  'Paint the fence from monday to friday',
  'Holiday 24 dec - 2 jan',
  'Party on fri 24 oct',
  'Stay until friday',
  'Party friday until 2am',
];

/** Events as people type them. Those that are not read keep the whole line. */
export const typedEvents: readonly Read[] = [
  ['Lunch fri 12-1', 'Lunch | 10-16 12:00 60m'],
  ['Recital sat', 'Recital | 10-17'],
  ['Wedding 12 june 2027', 'Wedding | 2027-06-12'],
  ['Concert tomorrow 19h', 'Concert | 10-15 19:00'],
  ['Parents 5 nov 18-20h', 'Parents | 11-05 18:00 120m'],
  ['School trip all day friday', 'School trip | 10-16 all day'],
  ['Conference 20-22 oct', 'Conference | 10-20 to 10-22 all day'],
  ['Conference from monday to friday', 'Conference | 10-19 to 10-23 all day'],
  ['Rome nov 3-7 2027', 'Rome | 2027-11-03 to 2027-11-07 all day'],
  ['Ski trip 28 dec - 3 jan', 'Ski trip | 12-28 to 2027-01-03 all day'],
  ['Rome tomorrow for 3 days', 'Rome | 10-15 to 10-17 all day'],
  ['Standup every mon, wed and fri 3pm to 3:30pm', 'Standup | 10-14 15:00 30m | Every Mon, Wed, Fri'],
  ['Football every sat 10am until 12 dec', 'Football | 10-17 10:00 | Every Saturday, until 2026-12-12'],
  ['Choir every wed 19:00 from 4 nov to 16 dec', 'Choir | 11-04 19:00 | Every Wednesday, until 2026-12-16'],
  ['Party sat 8pm - 1am', 'Party sat 8pm - 1am'],
  ['Fair 20-22 oct 9am', 'Fair 20-22 oct 9am'],
  ['Rome for 3 days', 'Rome for 3 days'],
];

/** Habits as people type them. Those that are not read keep the whole line. */
export const typedHabits: readonly Read[] = [
  ['Yoga every tue and thu', 'Yoga | Tue, Thu'],
  ['Gym mon/wed/fri', 'Gym | Mon, Wed, Fri'],
  ['Swim - mondays', 'Swim | Mon'],
  ['Long run on saturday', 'Long run | Sat'],
  ['No alcohol mon-thu', 'No alcohol | Mon, Tue, Wed, Thu'],
  ['No sugar on weekdays', 'No sugar | weekdays'],
  ['Stretch 10 min every day', 'Stretch 10 min | every day'],
  ['Run 3 times a week', 'Run | 3× a week, any days'],
  ['Brush teeth twice a day', 'Brush teeth | every day, 2× a day'],
  ['Deep clean every month', 'Deep clean | 1× a month, any days'],
  ['Water plants every 3 days', 'Water plants | every 3 days after each time'],
  ['Yoga every tue at 7pm', 'Yoga at 7pm | Tue'],
  ['Vitamins every morning', 'Vitamins every morning | every day'],
  ['Weekly review', 'Weekly review | 1× a week, any days'],
  ['Pay rent on the 1st of every month', 'Pay rent on the 1st of every month'],
  ['Stretch every day until friday', 'Stretch every day until friday'],
  ['Drink 8 glasses of water', 'Drink 8 glasses of water'],
  ['Sun salutation', 'Sun salutation'],
  ['Call mum tomorrow', 'Call mum tomorrow'],
];
