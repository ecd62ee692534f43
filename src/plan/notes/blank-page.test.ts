import { expect, test } from 'vitest';
import { makeNote } from '#kit/plans.ts';
import { makeSketch } from '#kit/sketches.ts';
import type { Note } from '#plan/document/note-types.ts';
import { isBlankNotebookPage } from './blank-page.ts';

const file = { id: 'at-1', imageId: 'im-1', name: 'Offer', type: 'application/pdf', size: 1, addedAt: '' };

test.each<[string, Partial<Note>, boolean]>([
  ['nothing on it', {}, true],
  ['only spaces', { title: ' ', body: '\n' }, true],
  ['words', { body: 'Go' }, false],
  ['a picture', { imageUrl: 'https://example.org/a.png' }, false],
  ['a drawing', { sketches: [makeSketch()] }, false],
  ['a file', { attachments: [file] }, false],
])('a page with %s', (_, fields, isBlank) => {
  expect(isBlankNotebookPage(makeNote('', { notebookId: 'np', ...fields }))).toBe(isBlank);
  expect(isBlankNotebookPage(makeNote('', fields))).toBe(false);
});
