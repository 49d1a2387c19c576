import { useRef, useState, type DragEvent } from "react";

/** Makes an element take what is dropped anywhere on it, of one type; what else is dragged goes its own way. */
export function useDrop(type: string, onDrop: (event: DragEvent) => void) {
  /** Entering a child comes before leaving its parent. */
  const depth = useRef(0);
  const [isDraggedOver, setIsDraggedOver] = useState(false);
  const isMeant = (event: DragEvent) => event.dataTransfer.types.includes(type);

  function move(event: DragEvent, step: number) {
    if (!isMeant(event)) return;
    depth.current = Math.max(0, depth.current + step);
    setIsDraggedOver(depth.current > 0);
  }

  const dropHandlers = {
    onDragEnter: (event: DragEvent) => move(event, 1),
    onDragLeave: (event: DragEvent) => move(event, -1),
    onDragOver(event: DragEvent) {
      if (isMeant(event)) event.preventDefault();
    },
    onDrop(event: DragEvent) {
      depth.current = 0;
      setIsDraggedOver(false);
      if (!isMeant(event)) return;
      event.preventDefault();
      onDrop(event);
    },
  };
  return { isDraggedOver, dropHandlers };
}
