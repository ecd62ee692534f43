/** A group of glyphs under a heading. */
export interface GlyphGroup {
  /**
   * Comes from the first item of an entry in the table, such as "life", while the heading beside
   * it is "Life".
   */
  readonly id: string;
  readonly label: string;
  /**
   * In the order of the table. Each is either an emoji, which can consist of several code points,
   * or "i:" and the name of a drawn icon, such as "i:home". Code that draws a glyph has to tell
   * the two apart.
   */
  readonly glyphs: readonly string[];
}

// One glyph per line, with its search words: what it shows, and what it is used for in a plan. Don't add words that
// start with "gym", "home", "holiday" or "money", or the most common searches find too much.
const lines: readonly (readonly [id: string, label: string, glyphs: string])[] = [
  [
    'icons',
    'Icons',
    `i:orvane orvane logo brand triangle check
    i:check done tick complete
    i:goals goal target aim
    i:flag flag priority milestone
    i:spark star idea favourite
    i:bolt energy quick fast
    i:heart love health relationship
    i:home house home property
    i:money money finance budget
    i:body body health fitness
    i:people people family team
    i:book book reading learning
    i:tool tool repair diy
    i:map map travel place
    i:inbox inbox capture
    i:note note page writing
    i:clock time clock later
    i:today calendar day date
    i:week week lines list
    i:pillars columns pillars chart
    i:filter filter funnel narrow
    i:link link url web
    i:search search find
    i:columns kanban columns board
    i:rows list rows`,
  ],
  [
    'life',
    'Life',
    `🏠 house home property
    🏡 house home garden
    🛋️ sofa living room furniture
    🛏️ bed bedroom sleep
    🚿 shower bathroom wash
    🧹 broom cleaning chores
    🧺 laundry basket washing
    🔑 key keys access landlord
    ❤️ heart love relationship
    👨‍👩‍👧 family parents children
    👶 baby child newborn
    🐕 dog pet walk
    🐈 cat pet
    🪴 plant houseplant
    🌱 seedling garden growth
    🌳 tree nature park
    🎂 birthday cake
    🎁 gift present wishes
    🎉 party celebration
    💍 ring wedding marriage
    📮 post letterbox mail
    🗝️ old key secret
    🧸 teddy toys children
    🕯️ candle evening calm`,
  ],
  [
    'work',
    'Work',
    `💼 work job business briefcase
    🏢 office building company
    📊 chart report statistics
    📈 growth sales rising chart
    📉 loss falling chart
    🗂️ files dividers organise
    📋 clipboard checklist form
    📌 pin pinned notice
    🖥️ computer desktop screen
    ⌨️ keyboard typing computer
    🖨️ printer print paper
    📞 phone call telephone
    ✉️ letter email mail
    🤝 deal agreement client partner
    🧾 receipt invoice expenses
    🖋️ pen sign contract
    ⚖️ scales law legal balance
    🔍 search research magnifier
    🎤 microphone talk presentation
    🗄️ cabinet archive records
    🚀 rocket launch startup
    🏗️ construction site building
    🧱 bricks wall foundation
    ⚙️ settings gear system`,
  ],
  [
    'body',
    'Body',
    `🏃 run running cardio
    🚴 cycling bike training
    🏋️ gym lift weights
    💪 strength gym muscle lift
    🧘 yoga meditation calm stretch
    🥾 hike hiking boots
    ⛰️ mountain climb outdoors
    🏊 swim swimming pool
    ⚽ football soccer sport
    🏀 basketball hoops sport
    🎾 tennis racket sport
    🏐 volleyball sport
    ⛳ golf sport
    🥊 boxing fight sport
    🛹 skateboard skating
    🧗 climbing bouldering
    😴 sleep rest tired
    🩺 doctor checkup medical
    💊 medicine pills vitamins
    🦷 tooth dentist
    🧠 brain mind therapy
    🥗 salad diet eating
    🥦 vegetables greens nutrition
    💧 water drink hydration`,
  ],
  [
    'money',
    'Money',
    `💰 money savings cash finance
    💵 money cash dollars
    🏦 bank loan mortgage
    💳 card credit payment
    🧮 budget maths accounting
    📑 papers taxes documents
    🏷️ label price sale
    🔖 bookmark tag saved
    🛒 groceries shopping trolley
    🛍️ shopping bags clothes
    📦 parcel box delivery
    🚚 delivery moving lorry
    🏪 shop store corner
    🧰 toolbox kit maintenance
    🪙 coin money savings
    📁 folder files documents`,
  ],
  [
    'making',
    'Making',
    `🛠️ tools repair build diy
    🔧 spanner repair plumbing
    🔨 hammer build diy
    🪚 saw woodwork carpentry
    🪛 screwdriver assemble fix
    🧪 test experiment chemistry
    🔬 microscope science research
    🧵 sewing thread craft
    🎨 art painting creative
    🖌️ brush paint decorate
    📸 photo camera pictures
    🎬 film video movie
    🎸 guitar music band
    🎹 piano keyboard music
    🎧 headphones listen music
    🎙️ podcast recording studio
    📚 books study library
    📖 reading book story
    ✏️ pencil draw write
    📝 notes writing draft
    💡 idea light inspiration
    🧩 puzzle piece problem
    ♟️ chess strategy game
    🎲 dice game play`,
  ],
  [
    'going',
    'Going',
    `✈️ travel flight holiday trip
    🚗 car drive garage
    🚐 van camper road
    🚲 bicycle bike commute
    🛶 canoe kayak river
    ⛵ boat sailing sea
    🏕️ camping campsite outdoors
    ⛺ tent camping festival
    🗺️ map route world
    🧳 suitcase packing luggage
    🏖️ beach holiday
    🏜️ desert dry adventure
    🌋 volcano eruption nature
    🗽 statue city sightseeing
    🎡 fair ferris wheel
    🎢 rollercoaster theme park
    🌍 world earth globe
    🧭 compass direction explore
    🚉 train station railway
    ⛽ petrol fuel garage
    🅿️ parking car
    🛣️ motorway road drive
    🌄 sunrise mountains morning
    🌌 night sky stars space`,
  ],
  [
    'time',
    'Time',
    `🗓️ calendar month schedule
    📅 date calendar day
    ⏰ alarm clock morning
    ⏳ waiting timer sand
    🔔 bell reminder notification
    🔁 repeat recurring routine habit
    ✅ done complete finished
    ☑️ checkbox tick task
    📥 inbox incoming capture
    📤 outbox sent outgoing
    🚩 flag important milestone
    ⭐ star favourite important
    🔥 urgent streak hot
    ⚡ quick energy power
    🎯 goal target aim
    🏁 finish race deadline
    ❄️ winter snow cold
    🌞 sun summer day
    🍂 autumn leaves season
    🌷 spring tulip flowers
    🌙 moon night evening
    ☕ coffee break morning
    🍳 breakfast cooking kitchen
    🌊 wave sea ocean`,
  ],
];

/**
 * Search words by glyph, joined with single spaces. Building the groups below fills this map as a
 * side effect, so it has to be declared before them, and it is complete once this module has
 * loaded. Its insertion order is the order of the table, which search results keep. If a glyph
 * were listed twice, both groups would show it, but only the later words would count, at the
 * earlier position.
 */
const wordsByGlyph = new Map<string, string>();

/** The glyphs that can be chosen, in order. */
export const glyphGroups: readonly GlyphGroup[] = lines.map(([id, label, text]) => ({
  id,
  label,
  glyphs: text.split('\n').map((line) => {
    // Trimming removes the indentation of the template text, which would otherwise make the glyph
    // empty. The first space then ends the glyph: "🏠 house home property" gives "🏠" and three
    // words. Words must be separated by exactly one space, as two in a row would add an empty
    // word. A blank line in the table would become an empty glyph without words.
    const [glyph = '', ...words] = line.trim().split(' ');
    wordsByGlyph.set(glyph, words.join(' '));
    return glyph;
  }),
}));

/** The search words of a glyph, or an empty text for a glyph that isn't offered. */
export function glyphWords(glyph: string): string {
  // The glyph must match the table code point by code point. An emoji that has lost its variation
  // selector counts as one that isn't offered.
  return wordsByGlyph.get(glyph) ?? '';
}

/** The glyphs that match every word of a query with the start of one of their search words. */
export function searchGlyphs(query: string): string[] {
  // The search words are in lower case, so the query has to be as well. Spaces at either end leave
  // empty pieces, which are dropped: "Home " becomes just "home", and a query of nothing but
  // spaces becomes an empty list.
  const wanted = query.toLowerCase().split(/\s+/).filter(Boolean);
  // Without this, an empty query would return all glyphs, because `every` is true for an empty
  // list.
  if (!wanted.length) return [];
  // Tells whether one glyph's words satisfy the whole query. The order of the query's words
  // doesn't matter, and two of them may match the same search word.
  const answers = (text: string) => {
    const words = text.split(' ');
    // Only the start of a word counts: "ho" finds "house" and "hoops", but "ouse" finds nothing.
    // Each further word narrows the result. "gym lift" finds 🏋️ and 💪, which have both words,
    // while "gym cardio" finds nothing, because 🏃 has "cardio" but not "gym".
    return wanted.every((start) => words.some((word) => word.startsWith(start)));
  };
  // Results aren't ranked but stay in table order, so "money" gives "i:money" from the first group
  // before 💰, 💵 and 🪙.
  return [...wordsByGlyph].filter(([, words]) => answers(words)).map(([glyph]) => glyph);
}
