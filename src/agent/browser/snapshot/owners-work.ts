/*
 * Gathers from all documents of the page what has to be done by hand, and words it as a block that
 * sends the model to `ask_user`. Names from the page are wrapped as page facts, while the heading
 * stays outside.
 */
import type { OwnersWork } from "../../in-page/owners-work.ts";
import type { PageReading } from "./page-reading.ts";
import { wrapPageFacts } from "./wrap-page-text.ts";

/** What the model can't do itself on this page; "" for nothing. */
export function describeOwnersWork({ documents, url }: PageReading): string {
  // A document without such work adds nothing, so an empty string means that no document has this
  // kind.
  const namesOf = (kind: keyof OwnersWork) => documents.flatMap(({ ownersWork }) => ownersWork?.[kind] ?? []).join(", ");
  const [files, drags, drawn] = [namesOf("files"), namesOf("drags"), namesOf("drawn")] as const;
  if (!files && !drags && !drawn) return "";
  return [
    "--- ONLY THE OWNER CAN DO THIS, BY HAND IN THIS PAGE (where the task needs it, ask him with ask_user, and go on when he is done) ---",
    wrapPageFacts([
      files && `CHOOSE A FILE, if one is to be added, at: ${files}`,
      drags && `DRAG WITH THE MOUSE, the only way to move: ${drags}`,
      drawn && `READ OR CHANGE WHAT IS ONLY DRAWN, such as a table or a map whose cells have no numbers; no address leads to them either: ${drawn}`,
    ], url),
  ].join("\n");
}
