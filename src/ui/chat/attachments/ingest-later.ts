import { laterPart } from "#platform/later-part.ts";

const ingesting = laterPart(() => import("./ingest-files.ts"));

/** For the first screen, which may get files before it can read any. */
export function ingestLater(files: readonly File[]): void {
  void ingesting.use(({ ingestComposerFiles }) => ingestComposerFiles(files));
}
