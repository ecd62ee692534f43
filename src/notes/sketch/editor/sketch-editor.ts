import { onRefusedImage } from '#cloud/image-store.ts';
import { recordById } from '#foundation/records.ts';
import { askChoice } from '#foundation/ui/ask-choice.ts';
import { beforePageEnds } from '#foundation/ui/page-end.ts';
import { afterPointerUp } from '#foundation/ui/pointer-press.ts';
import { actionToast } from '#foundation/ui/toasts.ts';
import { openWindow } from '#foundation/ui/windows.ts';
import { newSketchId } from '#notes/sketch/sketch-ids.ts';
import type { Sketch } from '#plan/document/sketch-types.ts';
import { sketchPageSizes, snapSketchToPages } from '#plan/notes/sketch/pages.ts';
import { isEmptySketch, normalizeSketch, sketchesOf } from '#plan/notes/sketch/sketches.ts';
import type { PlanStore } from '#store/plan-store.ts';
import { SketchCanvases } from './canvases.ts';
import { showFrames } from './frames.ts';
import { LiveLayer } from './live-layer.ts';
import { measureFillPage } from './page-menu.ts';
import { showPageStrip } from './page-strip.ts';
import { takeOutPicture } from './picture-tool.ts';
import { PointerInput } from './pointer-input.ts';
import { finishedSketch, SketchInNote } from './saving.ts';
import { SketchDesk } from './sketch-desk.ts';
import { onSketchKey } from './sketch-keys.ts';
import { buildSketchSheet, type SketchSheet } from './sketch-sheet.ts';
import { toolMemory } from './tool-memory.ts';
import { closeToolPopover } from './tool-popover.ts';
import { buildToolbar } from './toolbar.ts';

export interface SketchEditorOptions {
  /** The sketch of the note to open. Without it, a new sketch is started. */
  sketchId?: string;
  /** A sketch that isn't in a note yet. */
  draft?: Sketch | undefined;
  /**
   * Called with the drawing instead of saving it in a note, after every pause and at the end. The drawing is undefined
   * if it is empty, and the original one if the person cancels.
   */
  keep?: (sketch: Sketch | undefined) => void;
  /** Creates the note for a new drawing as soon as it has content, and returns its id. */
  makeNote?: (sketch: Sketch) => string;
  /** Called when the editor closes, with the id of the note that contains the drawing, if it was kept. */
  done?: (noteId: string | undefined) => void;
}

/** The drawing is saved after a pause of this length, because a browser can be closed without notice. */
const keepAfterMs = 1_000;

let closeOpen: (() => void) | undefined;

/** A new sketch in the page format that was used last, or else in one that suits the screen. */
function newSketch(sheet: SketchSheet): Sketch {
  const { clientWidth, clientHeight } = sheet.stage;
  const o = toolMemory.pageShape ?? (clientWidth > clientHeight ? 'l' : 'p');
  const { pw, ph } = o === 'f' ? measureFillPage(sheet) : sketchPageSizes[o];
  const { direction, ruling, paper } = toolMemory;
  return {
    id: newSketchId(),
    w: pw,
    h: ph,
    strokes: [],
    updatedAt: '',
    o,
    pw,
    ph,
    ...(direction === 'right' && { dir: direction }),
    ...(ruling !== 'blank' && { bg: ruling }),
    ...(paper !== 'white' && { paper }),
  };
}

/** Opens the sketch editor over the whole page. If another one is open, its drawing is saved first. */
export function openSketchEditor(
  store: PlanStore,
  noteId: string | undefined,
  options: SketchEditorOptions = {},
): void {
  closeOpen?.();
  const { sketchId, draft, keep, makeNote, done } = options;
  const note = recordById(store.data.notes, noteId);
  const starting = draft ? normalizeSketch(draft) : sketchesOf(note).find(({ id }) => id === sketchId);

  const sheet = buildSketchSheet();
  const opened = openWindow({
    box: sheet.panel,
    backdrop: sheet.back,
    onLeave: (way) => {
      if (way !== 'beside') save();
    },
    onClosing: () => save(),
  });
  const desk = new SketchDesk(sheet, starting ? snapSketchToPages(starting) : newSketch(sheet));
  const inNote = keep ? undefined : new SketchInNote(store, noteId, starting, makeNote);
  const isOver = new AbortController();
  let isAsking = false;

  const close = () => {
    isOver.abort();
    closeOpen = undefined;
    closeToolPopover();
    desk.clear();
    opened.close();
  };
  const kept = (sketch: Sketch) => (isEmptySketch(sketch) ? undefined : finishedSketch(sketch));
  const storeDrawn = () => {
    const { isChanged, openText } = desk;
    if (!(isChanged || openText?.written())) return;
    desk.isChanged = false;
    if (keep) keep(kept(desk.withOpenText));
    else inNote?.save(desk.withOpenText);
  };
  const storeNow = () => {
    // This includes a stroke that is still being drawn.
    input.finish();
    storeDrawn();
  };
  const storeUnlessOver = () => {
    if (!isOver.signal.aborted) storeDrawn();
  };
  let pause: ReturnType<typeof setTimeout> | undefined;
  const storeSoon = () => {
    clearTimeout(pause);
    pause = setTimeout(() => afterPointerUp(storeUnlessOver), keepAfterMs);
  };
  const save = () => {
    if (isOver.signal.aborted) return;
    desk.finishText();
    storeNow();
    close();
    const handOver = () => {
      if (!starting) inNote?.removeIfEmpty(desk.sketch.id);
      keep?.(kept(desk.sketch));
      done?.(inNote?.noteId);
    };
    if (!desk.coming) handOver();
    // A picture may still be loading.
    void desk.coming?.then(() => {
      storeNow();
      handOver();
    });
  };
  const discard = () => {
    const drawn = finishedSketch(desk.sketch);
    inNote?.discard(starting, drawn);
    close();
    done?.(undefined);
    if (keep) {
      keep(starting);
      return;
    }
    if (!inNote || !desk.isTouched || !(starting || !isEmptySketch(drawn))) return;
    actionToast(starting ? 'Discarded your changes' : 'Discarded the sketch', 'Undo', () => {
      inNote.save(drawn);
    });
  };
  const cancel = async () => {
    desk.finishText();
    if (desk.isTouched && (starting || !isEmptySketch(desk.sketch))) {
      isAsking = true;
      const answer = await askChoice(starting ? 'Discard your changes?' : 'Discard this sketch?', null, [
        { label: 'Keep drawing', value: false },
        { label: 'Discard', value: true, isDefault: true },
      ]);
      isAsking = false;
      if (!answer || isOver.signal.aborted) return;
    }
    discard();
  };

  closeOpen = save;
  const live = new LiveLayer(desk);
  const canvases = new SketchCanvases(desk);
  const input = new PointerInput(desk, live);
  showFrames(desk);
  buildToolbar(desk, { save, cancel, isExisting: starting !== undefined });
  desk.onDraw.add(() => {
    if (desk.isChanged) storeSoon();
  });
  sheet.panel.addEventListener('input', storeSoon);
  desk.fitStage(0);
  showPageStrip(desk, canvases.whole);

  const { signal } = isOver;
  const onKey = (event: KeyboardEvent) => {
    if (isAsking || (event.key === 'Escape' && !opened.isInFront)) return;
    onSketchKey(desk, event, save);
  };
  window.addEventListener('keydown', onKey, { capture: true, signal });
  beforePageEnds(storeNow, signal);
  const resize = new ResizeObserver(() => {
    desk.measureStage();
    live.clear();
  });
  resize.observe(sheet.stage);
  signal.addEventListener('abort', () => resize.disconnect());
  signal.addEventListener(
    'abort',
    onRefusedImage((imageId) => takeOutPicture(desk, imageId)),
  );
}
