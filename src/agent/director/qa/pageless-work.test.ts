/*
 * Pins down which changed files need no page, and what a session keeps of the steps taken for
 * them. A table drives the sorting by file name; then three steps go to one session, whose record
 * is compared at the end.
 */
import { expect, it } from "vitest";
import { createDirectorQaSession } from "#projects/director/qa/qa-routes.ts";
import { notePagelessStep, pagelessDocumentsIn } from "./pageless-work.ts";

// README.md with src/cart.ts gives undefined with a server but [] without: an empty list still
// means pageless.
it.each<[string[], boolean, string[] | undefined]>([
  [["README.md", "docs/LICENSE"], true, ["README.md", "docs/LICENSE"]],
  [["README.md", "src/cart.ts"], true, undefined],
  [["README.md", "src/cart.ts"], false, []],
  [["index.html"], false, undefined],
  [[], false, undefined],
])("of %j, with a server: %s, shows in no page: %j", (files, hasServer, documents) => {
  expect(pagelessDocumentsIn(files, hasServer)).toEqual(documents);
});

it("notes what was read and run of such work, and nothing that came to nothing", () => {
  const session = createDirectorQaSession({ signalId: "1", signalTitle: "", targetUrl: "", signalContent: "", pagelessDocuments: ["README.md", "NEWS.md"] });
  notePagelessStep(session, { tool: "read_project_file", filePath: "/tea/README.md" }, { outcome: "done", text: "" });
  notePagelessStep(session, { tool: "read_project_file", filePath: "NEWS.md" }, { outcome: "failed", text: "" });
  // The step is done though its command failed, so the run is kept.
  notePagelessStep(session, { tool: "run_local_script", command: "npm test" }, { outcome: "done", text: "", ran: { command: "npm test", hasPassed: false } });
  expect(session.pageless).toMatchObject({ readDocuments: ["README.md"], lastRun: { hasPassed: false } });
});
