import { isPenButtonReported } from '#notes/sketch/pen-button.ts';
import { within } from '#plan/notes/sketch/limits.ts';
import { distance, type Place } from '#plan/notes/sketch/paths.ts';
import type { SketchPoint } from '#plan/notes/sketch/points.ts';
import { usualPressure } from '#plan/notes/sketch/shapes.ts';
import { beginErasing } from './eraser.ts';
import { beginInk, type InkGesture } from './ink.ts';
import { beginLasso } from './lasso-tool.ts';
import type { LiveLayer } from './live-layer.ts';
import { beginPicture } from './picture-tool.ts';
import type { SketchDesk } from './sketch-desk.ts';
import type { SketchGesture } from './sketch-gesture.ts';
import type { ViewPlace } from './sketch-view.ts';
import { beginText } from './text-tool.ts';
import { toolMemory } from './tool-memory.ts';

/** Touches that are wider than this, in pixels, come from a hand resting on the screen, not from a finger. */
const palmPixels = 60;
/** The minimum distance between two fingers for zooming, in pixels. */
const leastSpread = 10;
const linePixels = 16;

// The buttons of a pen that erase: the eraser at its other end, and the buttons at its side.
const erasingButtons = 32 | 2 | 4;
const eraserButton = 5;

function holdsEraser({ pointerType, buttons, button }: PointerEvent): boolean {
  if (pointerType !== 'pen') return false;
  return isPenButtonReported() || (buttons & erasingButtons) !== 0 || button === eraserButton;
}

/** Two fingers on the trackpad of a Mac in Safari. Other browsers report the wheel with Ctrl instead. */
interface PinchEvent extends MouseEvent {
  /** How far the fingers are apart, compared with the beginning. */
  readonly scale: number;
}

/** What a pointer is currently doing on the sketch. */
interface Doing {
  pointerId: number;
  pointerType: string;
  gesture: SketchGesture;
  /** Set for a stroke. Only drawing and erasing react to the buttons of a pen. */
  ink?: InkGesture;
  isErasing?: boolean;
}

/** The position of the view when fingers or the mouse started moving it. */
interface Hold extends ViewPlace {
  fingers: number;
  centre: Place;
  spread: number;
}

/**
 * Decides what a pointer does: draw, move the view, or nothing if it is a resting hand. Once a pen was used, fingers no
 * longer draw.
 */
export class PointerInput {
  readonly #desk: SketchDesk;
  readonly #live: LiveLayer;
  #doing: Doing | undefined;
  readonly #fingers = new Map<number, Place>();
  #hold: Hold | undefined;
  #pinchScale = 1;
  #mousePan: { pointerId: number; at: Place; view: ViewPlace } | undefined;

  constructor(desk: SketchDesk, live: LiveLayer) {
    this.#desk = desk;
    this.#live = live;
    const { stage, live: canvas } = desk.sheet;
    canvas.addEventListener('pointerdown', (event) => this.#down(event));
    canvas.addEventListener('pointermove', (event) => this.#move(event));
    canvas.addEventListener('pointerup', (event) => this.#up(event));
    canvas.addEventListener('pointercancel', (event) => this.#up(event));
    canvas.addEventListener('contextmenu', (event) => event.preventDefault());
    // Otherwise browsers could take the end of a quick stroke for a swipe, and the next press on a button would only
    // stop that.
    canvas.addEventListener('touchstart', (event) => event.preventDefault(), { passive: false });
    stage.addEventListener('wheel', (event) => this.#wheel(event), { passive: false });
    for (const type of ['gesturestart', 'gesturechange'])
      stage.addEventListener(type, (event) => this.#pinch(event as PinchEvent), { passive: false });
  }

  /** Ends the current gesture, as if the pointer had been lifted. */
  finish(): void {
    const doing = this.#doing;
    this.#doing = undefined;
    doing?.gesture.end();
  }

  #onStage({ clientX, clientY }: MouseEvent): Place {
    const { left, top } = this.#desk.sheet.stage.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  }

  #pointsOf(events: readonly PointerEvent[]): SketchPoint[] {
    const { view, sketch } = this.#desk;
    const { left, top } = this.#desk.sheet.stage.getBoundingClientRect();
    return events.map(({ clientX, clientY, pointerType, pressure }) => {
      const { x, y } = view.onSketch(clientX - left, clientY - top);
      return {
        x: within({ least: 0, most: sketch.w }, x),
        y: within({ least: 0, most: sketch.h }, y),
        pressure: pointerType === 'pen' && pressure > 0 ? pressure * 100 : usualPressure,
      };
    });
  }

  #setPenErasing(isErasing: boolean): void {
    if (this.#desk.isPenErasing === isErasing) return;
    this.#desk.isPenErasing = isErasing;
    this.#desk.toolsChanged();
  }

  /** Starts the gesture of the current tool. */
  #begin(event: PointerEvent): void {
    const desk = this.#desk;
    const [point] = this.#pointsOf([event]);
    if (!point) return;
    const { pointerId, pointerType } = event;
    const begun = (gesture: SketchGesture | undefined, more: Partial<Doing> = {}) => {
      this.#doing = gesture && { pointerId, pointerType, gesture, ...more };
    };
    if (desk.tool === 'text') begun(beginText(desk, point));
    else if (desk.tool === 'img') begun(beginPicture(desk, point));
    else if (desk.tool === 'lasso') begun(beginLasso(desk, this.#live, point));
    else {
      this.#setPenErasing(holdsEraser(event));
      if (desk.tool === 'erase' || desk.isPenErasing) begun(beginErasing(desk, point), { isErasing: true });
      else {
        const ink = beginInk(desk, this.#live, point);
        begun(ink, ink && { ink });
      }
    }
  }

  #down(event: PointerEvent): void {
    event.preventDefault();
    const desk = this.#desk;
    if (desk.isPressTaken) return;
    try {
      desk.sheet.live.setPointerCapture(event.pointerId);
    } catch {
      // The pointer no longer exists.
    }
    if (event.pointerType === 'touch') {
      this.#fingerDown(event);
      return;
    }
    if (event.pointerType === 'pen') {
      // The hand that holds the pen may have touched the screen first.
      this.#fingers.clear();
      this.#hold = undefined;
      this.#abandonFinger();
      if (!desk.isPenSeen) {
        desk.isPenSeen = true;
        desk.toolsChanged();
      }
    } else if (event.button === 1 || event.button === 2) {
      const { pointerId } = event;
      if (!toolMemory.isLocked) this.#mousePan = { pointerId, at: this.#onStage(event), view: desk.view.now };
      return;
    } else if (event.button !== 0) return;
    if (!this.#doing) this.#begin(event);
  }

  #fingerDown(event: PointerEvent): void {
    const { isPenSeen } = this.#desk;
    const isPalm = Math.max(event.width, event.height) > palmPixels;
    if (isPalm || this.#doing?.pointerType === 'pen') return;
    if (toolMemory.isLocked) {
      if (!isPenSeen && !this.#doing) this.#begin(event);
      return;
    }
    this.#fingers.set(event.pointerId, this.#onStage(event));
    if (!isPenSeen && this.#fingers.size === 1 && !this.#doing) {
      this.#begin(event);
      return;
    }
    this.#abandonFinger();
    this.#takeHold();
  }

  #abandonFinger(): void {
    if (this.#doing?.pointerType !== 'touch') return;
    this.#doing.gesture.abandon();
    this.#doing = undefined;
  }

  /** Makes the fingers that are down move the view from its current position. */
  #takeHold(): void {
    const [first, second] = this.#fingers.values();
    this.#hold = first && {
      ...this.#desk.view.now,
      fingers: second ? 2 : 1,
      centre: second ? { x: (first.x + second.x) / 2, y: (first.y + second.y) / 2 } : first,
      spread: second ? distance(first, second) : 0,
    };
  }

  #moveByFingers(hold: Hold): void {
    const { view } = this.#desk;
    const [first, second] = this.#fingers.values();
    if (!first || hold.fingers !== Math.min(2, this.#fingers.size)) {
      this.#takeHold();
      return;
    }
    const centre = second ? { x: (first.x + second.x) / 2, y: (first.y + second.y) / 2 } : first;
    const stretch = second && hold.spread > leastSpread ? distance(first, second) / hold.spread : 1;
    view.place(hold);
    view.zoomAbout(hold.centre.x, hold.centre.y, stretch);
    const { zoom, x, y } = view;
    view.place({ zoom, x: x + centre.x - hold.centre.x, y: y + centre.y - hold.centre.y });
    this.#desk.redraw();
  }

  #move(event: PointerEvent): void {
    const { pointerId, pointerType } = event;
    if (this.#fingers.has(pointerId)) {
      this.#fingers.set(pointerId, this.#onStage(event));
      if (this.#hold) {
        event.preventDefault();
        this.#moveByFingers(this.#hold);
        return;
      }
    }
    if (this.#mousePan?.pointerId === pointerId) {
      const { at, view } = this.#mousePan;
      const to = this.#onStage(event);
      this.#desk.view.place({ ...view, x: view.x + to.x - at.x, y: view.y + to.y - at.y });
      this.#desk.redraw();
      return;
    }
    const doing = this.#doing;
    if (doing?.pointerId !== pointerId) {
      // A hovering pen already shows whether it would erase.
      if (pointerType === 'pen' && !doing) this.#setPenErasing(holdsEraser(event));
      return;
    }
    event.preventDefault();
    if (pointerType === 'pen' && this.#turnPen(doing, event)) return;
    const events = event.getCoalescedEvents?.() ?? [];
    doing.gesture.move(this.#pointsOf(events.length ? events : [event]));
  }

  /** Switches a pen between drawing and erasing when its button changes during a stroke. */
  #turnPen({ ink, isErasing, gesture }: Doing, event: PointerEvent): boolean {
    const isHeld = holdsEraser(event);
    if ((!ink && !isErasing) || isHeld === this.#desk.isPenErasing) return false;
    this.#setPenErasing(isHeld);
    if (this.#desk.tool === 'erase') return false;
    if (ink) ink.cut();
    else gesture.end();
    this.#begin(event);
    return true;
  }

  #up(event: PointerEvent): void {
    const { pointerId, pointerType, type } = event;
    if (this.#fingers.delete(pointerId) && this.#hold) this.#takeHold();
    if (this.#mousePan?.pointerId === pointerId) this.#mousePan = undefined;
    const doing = this.#doing;
    if (doing?.pointerId !== pointerId) return;
    // The system cancels a touch that it recognises as a resting hand.
    if (type === 'pointercancel' && pointerType === 'touch') {
      this.#abandonFinger();
      return;
    }
    this.finish();
    if (pointerType === 'pen') this.#setPenErasing(false);
  }

  #wheel(event: WheelEvent): void {
    event.preventDefault();
    if (toolMemory.isLocked) return;
    const { view } = this.#desk;
    // Some browsers report lines instead of pixels.
    const step = event.deltaMode === WheelEvent.DOM_DELTA_LINE ? linePixels : 1;
    const [deltaX, deltaY] = [event.deltaX * step, event.deltaY * step];
    if (event.ctrlKey || event.metaKey) {
      // A mouse wheel reports large steps, a trackpad small ones.
      const { x, y } = this.#onStage(event);
      view.zoomAbout(x, y, Math.exp(-deltaY * (Math.abs(deltaY) > 40 ? 0.002 : 0.01)));
    } else view.place({ ...view.now, x: view.x - deltaX, y: view.y - deltaY });
    this.#desk.redraw();
  }

  #pinch(event: PinchEvent): void {
    event.preventDefault();
    const before = event.type === 'gesturestart' ? event.scale : this.#pinchScale;
    this.#pinchScale = event.scale;
    // Fingers on a touchscreen are followed one by one.
    if (toolMemory.isLocked || navigator.maxTouchPoints) return;
    const { x, y } = this.#onStage(event);
    this.#desk.view.zoomAbout(x, y, event.scale / before);
    this.#desk.redraw();
  }
}
