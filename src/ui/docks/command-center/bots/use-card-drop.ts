import { useState, type DragEvent } from "react";
import { readAtlasDrop, type DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import { endCardDrag } from "../atlas/drag-card.ts";

/** Makes elements take cards of the map; `idUnderCard` is the one that the card is held over. */
export function useCardDrop<Taker extends { id: string }>(onDrop: (taker: Taker, card: DroppedAtlasCard) => void) {
  const [idUnderCard, setIdUnderCard] = useState("");
  const dropPlace = (taker: Taker) => ({
    onDragOver: (event: DragEvent) => {
      event.preventDefault();
      setIdUnderCard(taker.id);
    },
    onDragLeave: () => setIdUnderCard((current) => (current === taker.id ? "" : current)),
    onDrop: (event: DragEvent) => {
      event.preventDefault();
      setIdUnderCard("");
      endCardDrag();
      const card = readAtlasDrop(event);
      if (card) onDrop(taker, card);
    },
  });
  return { idUnderCard, dropPlace };
}
