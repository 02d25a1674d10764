import type { MouseEvent } from "react";
import { askWindow } from "../core/call";

/** Where the pointer was pressed, until it moves or lets go. */
let pressed: { x: number; y: number } | null = null;

/** Handlers for an element that moves the window, except on its controls. The window follows from the pointer's first
 * step on, so that a mere click moves nothing. */
export const dragArea = {
  onMouseDown(event: MouseEvent) {
    pressed = event.button === 0 && !onControl(event) ? { x: event.screenX, y: event.screenY } : null;
  },

  onMouseMove(event: MouseEvent) {
    if (!pressed || event.buttons !== 1) return;
    if (event.screenX === pressed.x && event.screenY === pressed.y) return;
    pressed = null;
    askWindow("start_dragging");
  },

  onDoubleClick(event: MouseEvent) {
    if (!onControl(event)) askWindow("toggle_maximize");
  },
};

function onControl(event: MouseEvent) {
  return (event.target as Element).closest("button, a, input") !== null;
}
