import './assignee-face.css';
import { hueTone } from '#foundation/hue-colours.ts';
import { buildElement, makeSpan } from '#foundation/ui/element.ts';
import type { AssigneeOption } from './assignee-options.ts';

const hues = [212, 262, 152, 28, 340, 190, 45, 120] as const;
/** Hues on which white text is more readable than black. */
const deepHues: readonly number[] = [262, 340];

/** The initials of an assignee without a picture, from their name or email address. */
export function assigneeInitials(name: string): string {
  const [first = '?', second = ''] = (name.split('@', 1)[0] ?? '').split(/[\s._-]+/).filter(Boolean);
  const firstLetter = ([letter = '']: Iterable<string>) => letter;
  return (firstLetter(first) + firstLetter(second)).toUpperCase();
}

/** A hue that is derived from the name, so that it is always the same. */
export function assigneeHue(name: string): number {
  let hash = 0;
  for (const character of name.toLowerCase()) hash = (hash * 31 + character.charCodeAt(0)) >>> 0;
  return hues[hash % hues.length] ?? hues[0];
}

type Shown = Pick<AssigneeOption, 'name' | 'image' | 'person'>;

/** The picture of an assignee, or otherwise their initials. */
export function assigneeFace({ name, image, person }: Shown, size = 22): HTMLElement {
  const face = makeSpan(person ? 'as-face is-person' : 'as-face');
  face.ariaHidden = 'true';
  Object.assign(face.style, {
    width: `${size}px`,
    height: `${size}px`,
    fontSize: `${Math.round(size * 0.46)}px`,
  });
  // Other people provide these pictures. One that is loaded from a web address would tell them who looks at it, and
  // when.
  if (typeof image === 'string' && image.startsWith('data:image/')) {
    face.append(buildElement('img', { src: image, alt: '' }));
    return face;
  }
  const hue = assigneeHue(name);
  face.classList.toggle('is-deep', deepHues.includes(hue));
  face.style.background = hueTone(hue, '55% 50%');
  // The initials are drawn by the style sheet, so that they don't become part of a button's name.
  face.dataset.initials = assigneeInitials(name);
  return face;
}

/** The picture and name of the assignee, as a chip on a task. */
export function assigneeChip(option: Shown | undefined): HTMLElement | null {
  if (!option) return null;
  return buildElement(
    'span',
    { class: 'chip as-chip', title: `Assigned to ${option.name}` },
    assigneeFace(option, 16),
    makeSpan('as-chip-name', option.name),
  );
}
