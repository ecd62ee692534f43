import { whenShellStarts } from '#shell/layers.ts';
import { setAssistantRedraw } from './redraw.ts';

// The Assistant as the rest of the application knows it. Its screens load ahead of their use.

whenShellStarts(({ follow }) => setAssistantRedraw(follow));
