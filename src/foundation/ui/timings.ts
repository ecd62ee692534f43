/** How long a two-step button stays armed, in milliseconds. */
export const confirmArmWindow = 60_000;

/** How long a toast stays without interaction, in milliseconds. */
export const toastLifetime = 8_000;

/** When each armed two-step button was armed, by its key. So it can stay armed after a redraw. */
export const armedConfirms = new Map<string, number>();
