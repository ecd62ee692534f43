/** How long a two-step button stays armed, in milliseconds. */
export const confirmArmWindow = 60_000;

/** How long a toast stays without interaction, in milliseconds. */
export const toastLifetime = 8_000;

/** When each armed two-step button was armed, by its key. So it can stay armed after a redraw. */
export const armedConfirms = new Map<string, number>();

// How quick people are, in milliseconds. What they have to see first counts from when they can see it.

/** The longest time between the two presses of a double click. */
export const doubleClickMs = 300;

/** The longest time between two letters of a word. */
export const wordPaceMs = 300;

/** The same for somebody who looks for each letter. */
export const slowWordMs = 1_000;

/** How soon somebody can aim at a field that has just come where they are choosing. */
export const reactionMs = 350;

/** How soon somebody sees what they weren't looking for, such as a message, another page, or where the focus has gone. */
export const noticeMs = 500;

/** How long a hand can be on its way to where something was. */
export const onTheWayMs = 800;

/** The same if something has opened there, or if the hand comes from the keyboard. */
export const surprisedMs = 1_000;
