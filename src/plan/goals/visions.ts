import type { Photo } from '#foundation/basic-types.ts';
import type { PillarVision } from '#plan/document/goal-types.ts';

/** Whether there is a photo to show. */
export function hasPhoto(photo: Photo | null | undefined): photo is Photo {
  return Boolean(photo?.url || photo?.imageId);
}

/** Whether two photos show the same picture. */
export function isSamePhoto(photo: Photo, other: Photo): boolean {
  return photo.imageId ? photo.imageId === other.imageId : photo.url === other.url;
}

/** All photos of a vision, the main one first. */
export function visionPhotos({ photo, photos = [] }: Pick<PillarVision, 'photo' | 'photos'>): Photo[] {
  const all = photos.filter(hasPhoto);
  return hasPhoto(photo) ? [photo, ...all.filter((other) => !isSamePhoto(photo, other))] : all;
}

/** Whether nothing was put into a vision yet: no words, no icon and no photo. */
export function isBlankVision(vision: PillarVision): boolean {
  const { title, description, glyph } = vision;
  return !title.trim() && !description.trim() && !glyph && visionPhotos(vision).length === 0;
}
