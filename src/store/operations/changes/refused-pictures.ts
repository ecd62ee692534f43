import { recordById } from '#foundation/records.ts';
import { type FormerPicture, withoutPicture } from '#plan/changes/without-picture.ts';
import { replaceFields, withoutAbsent } from '#plan/document/record-fields.ts';
import { hasLostItsPicture } from '#plan/notes/picture-note.ts';
import type { PlanStore } from '#store/plan-store.ts';

const showing = ['notes', 'tasks', 'goals', 'dashboards', 'pillarVisions'] as const;

/** Taking back pictures and files that were added and then refused. */
export const refusedPictureOperations = {
  /**
   * Removes a picture or file from everything that shows it, and puts the former one back. Returns whether anything
   * showed it, apart from what is in the trash.
   */
  takeOutPicture(this: PlanStore, imageId: string, instead: FormerPicture = {}): boolean {
    const { data } = this;
    const former = withoutAbsent(instead);
    const shown = showing.flatMap((key) =>
      data[key].flatMap((record) => {
        const without = withoutPicture(record, imageId, former);
        return without === record ? [] : [{ record, without }];
      }),
    );
    const isFace = data.settings.avatarImageId === imageId;
    const trash = withoutPicture(data.trash, imageId, former);
    const isShown = isFace || shown.length > 0;
    if (!isShown && trash === data.trash) return false;
    this.applying(() => {
      if (trash) data.trash = trash;
      if (isFace) this.updateSettings({ avatarImageId: former.imageId ?? null });
      for (const { record, without } of shown) {
        replaceFields<object>(this.edit(record), without);
        const note = this.edit('notes', record.id);
        if (note && hasLostItsPicture(note)) this.discard(() => this.deleteNote(note.id));
        // Commits don't stamp notes.
        else if (note) note.updatedAt = new Date().toISOString();
      }
    });
    const gone = shown.flatMap(({ record: { id } }) =>
      recordById<{ id: string }>(data.notes, id) ? [] : id,
    );
    this.forgetSpentSteps(imageId, ...gone);
    return isShown;
  },
};
