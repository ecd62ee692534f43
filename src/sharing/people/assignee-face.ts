import './assignee-face.css';
import { hueTone } from '#foundation/hue-colours.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import type { AssigneeOption } from './assignee-options.ts';

const hues = [212, 262, 152, 28, 340, 190, 45, 120] as const;
/** On these, white can be read better than black. */
const deepHues: readonly number[] = [262, 340];

/** The letters that stand for an assignee without a picture, from their name or e-mail address. */
export function assigneeInitials(name: string): string {
  const [first = '?', second = ''] = (name.split('@', 1)[0] ?? '').split(/[\s._-]+/).filter(Boolean);
  const firstLetter = ([letter = '']: Iterable<string>) => letter;
  return (firstLetter(first) + firstLetter(second)).toUpperCase();
}

/** The hue that a name always has. */
export function assigneeHue(name: string): number {
  let hash = 0;
  for (const character of name.toLowerCase()) hash = (hash * 31 + character.charCodeAt(0)) >>> 0;
  return hues[hash % hues.length] ?? hues[0];
}

type Shown = Pick<AssigneeOption, 'name' | 'image' | 'person'>;

/** The face of an assignee: their picture, or the initials of their name. */
export function assigneeFace({ name, image, person }: Shown, size = 22): HTMLElement {
  const face = makeSpan(person ? 'as-face is-person' : 'as-face');
  face.ariaHidden = 'true';
  Object.assign(face.style, {
    width: `${size}px`,
    height: `${size}px`,
    fontSize: `${Math.round(size * 0.46)}px`,
  });
  // Others give pictures too: one from an address would tell them who looks at it, and when.
  if (typeof image === 'string' && image.startsWith('data:image/')) {
    face.append(buildElement('img', { src: image, alt: '' }));
    return face;
  }
  const hue = assigneeHue(name);
  face.classList.toggle('is-deep', deepHues.includes(hue));
  face.style.background = hueTone(hue, '55% 50%');
  // A picture of the name, not a text that one could call a button by.
  face.dataset.initials = assigneeInitials(name);
  return face;
}

/** Shows on a task to whom it is assigned. */
export function assigneeChip(option: Shown | undefined): HTMLElement | null {
  if (!option) return null;
  return buildElement(
    'span',
    { class: 'chip as-chip', title: `Assigned to ${option.name}` },
    assigneeFace(option, 16),
    makeSpan('as-chip-name', option.name),
  );
}
