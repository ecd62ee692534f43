/** How long a two-step button stays armed, in milliseconds. */
export const confirmArmWindow = 60_000;

/** How long a toast stays when nobody looks at it, in milliseconds. */
export const toastLifetime = 8_000;

/** When each armed two-step button was armed, by its key: a redraw brings it back armed. */
export const armedConfirms = new Map<string, number>();
