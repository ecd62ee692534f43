import { boardCreators } from '#boards/board-creators.ts';
import type { ColumnAdd } from '#boards/column-adders.ts';
import { saveImage } from '#cloud/image-store.ts';
import { openPictureSheet } from '#notes/pictures/picture-sheet.ts';
import type { Lane } from '#plan/document/board-types.ts';
import type { Note } from '#plan/document/note-types.ts';
import type { Changes } from '#plan/document/record-fields.ts';
import { pictureNoteTitle } from '#plan/notes/picture-note.ts';
import type { TaskMove } from '#plan/tasks/task-move.ts';
import { openScreen } from '#shell/openers.ts';
import type { Strip } from './content.ts';
import { type Band, ensureLanes, putInBand } from './drops.ts';

/** The functions that add notes with a picture to a lane, from a link or a file. */
export function pictureMakers(strip: Strip, lane: Lane, band: Band | undefined) {
  const { store, board } = strip;
  const addNote = (picture: Pick<Note, 'imageId' | 'imageUrl'>) =>
    store.batch('Added a picture', () => {
      ensureLanes(strip, lane, band);
      const fields: Changes<Note> = { ...picture, ...(band?.lane && { bandId: band.lane.id }) };
      boardCreators(store, board).note(pictureNoteTitle, undefined, lane.id, fields);
    });
  return {
    fromLink: (imageUrl: string) => addNote({ imageUrl }),
    fromFile: async (file: File) => {
      const imageId = await saveImage(file);
      if (imageId) addNote({ imageId });
    },
  };
}

/** The buttons that add items to the column of a lane. */
export function laneAdds(strip: Strip, lane: Lane, band: Band | undefined): ColumnAdd[] {
  const { store, board, listId, showsHabits, takesPictures } = strip;
  const isList = board.kind === 'list';
  const creators = boardCreators(store, board, lane.id);
  const adds: ColumnAdd[] = [
    {
      label: 'Task',
      placeholder: 'Title',
      defaults: { listId },
      onAdd: (title) =>
        store.batch('Added a task', () => {
          ensureLanes(strip, lane, band);
          putInBand(strip, creators.task(title), band);
        }),
    },
  ];
  if (!isList) {
    adds.push({
      label: 'Note',
      placeholder: 'Take a note…',
      compose: true,
      onAdd: (title, body) => {
        ensureLanes(strip, lane, band);
        creators.note(title, body, lane.id);
      },
    });
  }
  if (takesPictures && !isList) {
    adds.push({
      label: 'Picture',
      pick: () => {
        const { fromLink, fromFile } = pictureMakers(strip, lane, band);
        openPictureSheet({ heading: 'Add a picture', onLink: fromLink, onFile: fromFile });
      },
    });
  }
  if (showsHabits) {
    adds.push({
      label: 'Habit',
      placeholder: 'Title',
      defaults: { board },
      onAdd: (title) => {
        const habit = store.batch('Added a habit', () => {
          ensureLanes(strip, lane, band);
          const added = store.addHabit(title);
          store.moveHabitToBoard(added.id, board.kind, board.id);
          if (band?.lane) store.setHabitBand(added.id, band.lane.id);
          store.setHabitLane(added.id, lane.id);
          return added;
        });
        openScreen('openHabitWindow', store, habit.id);
      },
    });
  }
  return adds;
}

/** The buttons that add items to a column of a grouping. New tasks are changed to belong there. */
export function groupAdds(strip: Strip, move: TaskMove, band: Band | undefined): ColumnAdd[] {
  const { store, board, listId } = strip;
  const day = move.scheduledFor;
  return [
    {
      label: 'Task',
      placeholder: 'Title',
      defaults: { listId, ...(day !== undefined && { day }) },
      onAdd: (title) =>
        store.batch('Added a task', () => {
          const id = boardCreators(store, board).task(title);
          store.applyMove(id, move);
          putInBand(strip, id, band);
        }),
    },
  ];
}
