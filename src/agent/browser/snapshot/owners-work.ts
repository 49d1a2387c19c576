import type { PageReading } from "./page-reading.ts";
import { wrapPageFacts } from "./wrap-page-text.ts";

/** What the model can't do itself on this page; "" for nothing. */
export function describeOwnersWork({ documents, url }: PageReading): string {
  const namesOf = (kind: "files" | "drags") => documents.flatMap(({ ownersWork }) => ownersWork?.[kind] ?? []).join(", ");
  const [files, drags] = [namesOf("files"), namesOf("drags")] as const;
  if (!files && !drags) return "";
  return [
    "--- ONLY THE OWNER CAN DO THIS, BY HAND IN THIS PAGE (where the task needs it, ask him with ask_user, and go on when he is done) ---",
    wrapPageFacts([files && `CHOOSE A FILE, which the page waits for at: ${files}`, drags && `DRAG WITH THE MOUSE, the only way to move: ${drags}`], url),
  ].join("\n");
}
