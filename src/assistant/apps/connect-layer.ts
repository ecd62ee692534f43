import { registerLayer } from '#shell/layers.ts';
import { pendingConnectAsk } from '#shell/start/connect-ask.ts';

// Only a few visits come from an AI app that asks to be connected. All others never load the sheet for it.

/** Whether an AI app may be waiting for an answer. A later request opens a new page, so one check is enough. */
let mayAsk = true;

// Layers are drawn only after the person has signed in and accepted the terms.
registerLayer(({ sync }) => {
  mayAsk &&= pendingConnectAsk() !== undefined;
  if (mayAsk) void import('./connect-sheet.ts').then(({ openConnectSheet }) => openConnectSheet(sync));
});
