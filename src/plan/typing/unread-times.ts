const hours = '(?:h|hrs?|hours?|m|mins?|minutes?)';
const clock = String.raw`(?:at )?(?:\d{1,2}(?:[:.]\d\d)? ?[ap]\.?m\b|(?:[01]?\d|2[0-3]):[0-5]\d\b)`;
const soundsTimed = new RegExp(
  `(?<![^\\s(])(?:${[
    String.raw`(?:remind|wake) me\b`,
    String.raw`(?:every|each) (?:(?:few|other|\d+(?: ?(?:[-–]|to|or) ?\d+)?) ?)?${hours}\b|hourly\b`,
    String.raw`(?:\d+ ?(?:x|×|times)|once|twice) (?:(?:a|per|each|every) day|daily)\b`,
    String.raw`(?:\d+|an?) (?:${hours}|days?|weeks?) before\b`,
    String.raw`mornings? (?:and|&) (?:evenings?|nights?)\b`,
    `${clock}(?:(?:,| and| &)? ${clock})*`,
    String.raw`at \d{1,2}(?:(?: and|,| &) \d{1,2})+\b`,
  ].join('|')})`,
  'i',
);
// "Watch 3:10 to Yuma", "catch the 8:52"
const namesOther = /^(?:watch|read|listen to|play)\b|\bthe \d/i;

// "Set a timer for 10 minutes", but not "test the fire alarm"
const opensTimer = /^(?:set |start )?(?:an? )?(?:timer|alarm)\b/i;

const mostWords = 40;

/** Whether a title names any time: "the 4pm call", "call at 4 not 5". */
export function namesTime(title: readonly string[]): boolean {
  const text = title.slice(0, mostWords).join(' ');
  return soundsTimed.test(text) || /\bat \d{1,2}\b/i.test(text);
}

/** The words of a task's name that sound like a time at which it rings: "every 8 hours", "8am and 8pm". */
export function findUnreadTime(title: readonly string[]): string | null {
  const text = title.slice(0, mostWords).join(' ');
  return namesOther.test(text) ? null : ((opensTimer.exec(text) ?? soundsTimed.exec(text))?.[0] ?? null);
}
