import { isPlainObject } from './change-lists.ts';

type Fields = Readonly<Record<string, unknown>>;

/** What identified the picture that was replaced, stored or on the web. Empty when there was none. */
export interface FormerPicture {
  imageId?: string | null | undefined;
  imageUrl?: string | null | undefined;
  url?: string | null | undefined;
}

const shows = (part: unknown, imageId: string): boolean => isPlainObject(part) && part.imageId === imageId;

function withoutInFields(fields: Fields, imageId: string, former: FormerPicture): Fields {
  const changes: [name: string, value: unknown][] = [];
  for (const [name, value] of Object.entries(fields)) {
    const without = withoutPicture(value, imageId, former);
    if (without !== value) changes.push([name, without]);
  }
  const isShown = fields.imageId === imageId;
  if (!isShown && changes.length === 0) return fields;
  const left: Record<string, unknown> = { ...fields, ...Object.fromEntries(changes) };
  if (shows(fields.photo, imageId)) {
    const [next = null] = Array.isArray(left.photos) ? left.photos : [];
    left.photo = former.imageId || former.url ? former : next;
  }
  if (isShown) {
    delete left.imageId;
    Object.assign(left, former);
  }
  for (const [name, value] of changes) if (Array.isArray(value) && value.length === 0) delete left[name];
  return left;
}

/**
 * Returns a record, or a part of one, without a picture that it showed, and with the former picture back in its place.
 * What does not show the picture is returned as it is.
 */
export function withoutPicture<Part>(part: Part, imageId: string, former?: FormerPicture): Part;
export function withoutPicture(part: unknown, imageId: string, former: FormerPicture = {}): unknown {
  if (Array.isArray(part)) {
    // An attachment, one of several photos or a picture on a sketch is of no use without its file, so all of it goes.
    const left = part
      .filter((each) => !shows(each, imageId))
      .map((each) => withoutPicture(each, imageId, former));
    return left.length === part.length && left.every((each, at) => each === part[at]) ? part : left;
  }
  return isPlainObject(part) ? withoutInFields(part, imageId, former) : part;
}
