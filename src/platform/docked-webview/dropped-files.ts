import type { InputReceiver } from "./page-surface.ts";

/** Without this, the browser would open what is dropped here in place of the studio. */
export function connectDroppedFiles(surface: HTMLElement, receiver: InputReceiver): void {
  surface.addEventListener("dragover", (event) => {
    if (!event.dataTransfer?.types.includes("Files")) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = "copy";
  });
  surface.addEventListener("drop", (event) => {
    const files = [...(event.dataTransfer?.files ?? [])];
    if (files.length === 0) return;
    event.preventDefault();
    receiver.drop(files, { x: event.offsetX, y: event.offsetY });
  });
}
