import { registerLayer } from '#shell/layers.ts';
import { pendingConnectAsk } from '#shell/start/connect-ask.ts';

// Few pages come with an AI app that asks to be connected: the others never load what answers it.

/** Whether an AI app may be waiting here. One that asks later does so on a page of its own. */
let mayAsk = true;

// Layers are drawn only once the person has signed in and agreed to the terms.
registerLayer(({ sync }) => {
  mayAsk &&= pendingConnectAsk() !== undefined;
  if (mayAsk) void import('./connect-sheet.ts').then(({ openConnectSheet }) => openConnectSheet(sync));
});
