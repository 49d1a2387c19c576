import { useRef, useState, type DragEvent } from "react";

/** Takes files that are dropped anywhere on an element; dragged text goes its own way. */
export function useFileDrop(onFiles: (files: File[]) => void) {
  /** Entering a child comes before leaving its parent. */
  const depth = useRef(0);
  const [isDraggedOver, setIsDraggedOver] = useState(false);
  const hasFiles = (event: DragEvent) => event.dataTransfer.types.includes("Files");

  function move(event: DragEvent, step: number) {
    if (!hasFiles(event)) return;
    depth.current = Math.max(0, depth.current + step);
    setIsDraggedOver(depth.current > 0);
  }

  const dropHandlers = {
    onDragEnter: (event: DragEvent) => move(event, 1),
    onDragLeave: (event: DragEvent) => move(event, -1),
    onDragOver(event: DragEvent) {
      if (hasFiles(event)) event.preventDefault();
    },
    onDrop(event: DragEvent) {
      depth.current = 0;
      setIsDraggedOver(false);
      if (!hasFiles(event)) return;
      event.preventDefault();
      onFiles([...event.dataTransfer.files]);
    },
  };
  return { isDraggedOver, dropHandlers };
}
