import type { DragEvent } from "react";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable, type Observable } from "#platform/state/observable.ts";
import { atlasCardPayload } from "#workbench/atlas/atlas-drop.ts";
import { atlasStatusStyle } from "#workbench/atlas/atlas-status-style.ts";
import { atlasCardType, type AtlasCardDragPayload, type AtlasLayer, type AtlasNode } from "#workbench/atlas/atlas-types.ts";

const dragged = observable<{ card: AtlasCardDragPayload | null }>({ card: null });

/** The card that the owner drags in this window. */
export const draggedCard: Observable<{ card: AtlasCardDragPayload | null }> = dragged;

/** What makes an element the handle of a card that can be dragged onto a bot. */
export function dragHandle(node: AtlasNode, layer: AtlasLayer) {
  return {
    draggable: true,
    onDragStart: (event: DragEvent<HTMLElement>) => {
      // The parts of a branch lie within it.
      event.stopPropagation();
      beginDrag(event.dataTransfer, node, layer);
    },
    onDragEnd: endCardDrag,
  };
}

/** Also for who takes the card: what it was dragged from may be gone by then. */
export function endCardDrag(): void {
  dragged.update({ card: null });
}

function beginDrag(transfer: DataTransfer, node: AtlasNode, layer: AtlasLayer): void {
  const card = atlasCardPayload(node, layer);
  const text = JSON.stringify(card);
  transfer.setData(atlasCardType, text);
  transfer.setData("text/plain", text);
  transfer.effectAllowed = "copyMove";
  showGhost(transfer, card, node.hasRuntimeFault);
  // A page that changes at once ends the drag before it has begun.
  setTimeout(() => dragged.update({ card }));

  const { sectionId, sectionSlug, sectionTitle, route, status, files, descendantCount } = card;
  const title = descendantCount > 0 ? `${sectionTitle} (+${descendantCount} sub-views)` : sectionTitle;
  void getShellBridge()?.atlasDragStart?.({ sectionId, sectionSlug, sectionTitle: title, route, status, files }).catch(() => {});
}

function showGhost(transfer: DataTransfer, { sectionTitle, files, descendantCount, layer, subtreeNode }: AtlasCardDragPayload, hasFault: boolean): void {
  const { label, tone } = atlasStatusStyle(subtreeNode.status, layer, hasFault);
  const ghost = document.createElement("div");
  ghost.dataset["vyraDragGhost"] = "true";
  ghost.dataset["tone"] = tone;
  ghost.className = "fixed -top-96 left-0 w-[236px] rounded-control border border-tone bg-raised px-3 py-2 text-control text-strong";
  const title = ghost.appendChild(document.createElement("div"));
  title.className = "truncate font-semibold";
  title.textContent = sectionTitle.toUpperCase();
  const summary = ghost.appendChild(document.createElement("div"));
  summary.className = "truncate text-label text-soft";
  summary.textContent = descendantCount > 0
    ? `Subtree: +${descendantCount} ${descendantCount === 1 ? "sub-view" : "sub-views"} · ${files.length} files`
    : `${label} · ${files.length} files`;
  document.body.append(ghost);
  transfer.setDragImage(ghost, 28, 22);
  setTimeout(() => ghost.remove());
}
