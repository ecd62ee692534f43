import { lateBlockKind, registerBlockKinds } from './block-kinds.ts';

// Kinds of blocks that the first page can do without. Their code loads later.

registerBlockKinds({
  agenda: lateBlockKind(async () => (await import('./schedule/schedule-block.ts')).scheduleBlock, '30rem'),
  shortcuts: lateBlockKind(async () => (await import('./links/links-block.ts')).linksBlock),
  clock: lateBlockKind(async () => (await import('./blocks/clock.ts')).clockBlock),
  countdown: lateBlockKind(async () => (await import('./blocks/countdown.ts')).countdownBlock),
  image: lateBlockKind(async () => (await import('./blocks/picture.ts')).pictureBlock),
  quotes: lateBlockKind(async () => (await import('./blocks/quotes.ts')).quotesBlock),
});
