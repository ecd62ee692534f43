import './confetti.css';
import { hueColor } from '#foundation/hue-colours.ts';
import { buildElement } from '#foundation/ui/element.ts';
import { prefersReducedMotion } from '#foundation/ui/reduced-motion.ts';

const pieces = 36;

/** Throws confetti from the bottom of the screen, unless the person prefers reduced motion. */
export function throwConfetti(): void {
  if (prefersReducedMotion()) return;
  const handful = buildElement(
    'div',
    { class: 'confetti', 'aria-hidden': 'true' },
    Array.from({ length: pieces }, (_, index) =>
      buildElement('span', {
        style: {
          '--piece': hueColor((index * 360) / pieces),
          '--across': `${Math.round((Math.random() - 0.5) * 420)}px`,
          '--up': `${Math.round(-140 - Math.random() * 240)}px`,
          '--turn': `${Math.round((Math.random() - 0.5) * 1080)}deg`,
        },
      }),
    ),
  );
  document.body.append(handful);
  const flights = handful.getAnimations({ subtree: true }).map(({ finished }) => finished);
  void Promise.allSettled(flights).then(() => handful.remove());
}
