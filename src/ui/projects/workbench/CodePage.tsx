/*
 * Shows the open file of the code workbench with its tools, or the list of files when none is
 * open. All state is the workbench's: the page reads it through one hook and sends typing, saving
 * and conflict choices back as calls, and the changed buffer then returns to the editor as its
 * value. The editor's key is made of folder, plan and path, so another file gets a new editor with
 * its own undo steps. Tests and formatting are offered for files in the project, not for those
 * that still belong to a plan.
 */
import { FlaskConical, Save, Sparkles, Undo2 } from "lucide-react";
import { Suspense, useEffect } from "react";
import { codeWorkbench } from "#workbench/studio/code-workbench.ts";
import { parseMergeConflictBlocks, resolveMergeConflictBlock, type ConflictChoice } from "#workbench/studio/merge-conflicts.ts";
import { discoverTestsInFile } from "#workbench/studio/test-discovery.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { HostLostNote } from "../../kit/layout/HostLostNote.tsx";
import { lazyPart } from "../../kit/lazy-part.ts";
import { Menu } from "../../kit/overlays/Menu.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import { FileFinder } from "./FileFinder.tsx";
import { FileList } from "./FileList.tsx";

/**
 * Imported on demand, so the editor's code isn't needed until a file is open; the `Suspense` below
 * covers the wait.
 */
const CodeEditorPanel = lazyPart(() => import("../editor/CodeEditorPanel.tsx").then((module) => module.CodeEditorPanel));

/** The agent and other programs write into the file too. */
const followMs = 2000;

export function CodePage() {
  const { cwd, file, busyKey } = useServiceState(codeWorkbench);
  // Runs as long as the page is on screen, whether or not a file is open. A buffer changed by it
  // reaches the editor as a new value, where the cursor keeps its place.
  useEffect(() => {
    const timer = setInterval(() => void codeWorkbench.refreshFile(), followMs);
    return () => clearInterval(timer);
  }, []);
  // Compares texts instead of keeping a flag, so typing something and deleting it again counts as
  // unchanged.
  const isChanged = file !== null && file.buffer !== file.saved;
  // Compared with null strictly: with no file open the left side is undefined, which gives the
  // empty list too.
  const tests = file?.planId === null ? discoverTestsInFile(file.relPath, file.buffer) : [];
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <div className="flex items-center gap-1 border-b border-line p-2">
        <FileFinder cwd={cwd} current={file?.relPath ?? ""} />
        {file?.planId && <Pill tone="waiting">not in the project yet</Pill>}
        {tests.length > 0 && (
          <Menu
            align="end"
            trigger={<IconButton icon={FlaskConical} label="Tests in this file" />}
            entries={tests.map((test) => ({ label: `${test.name} (line ${test.line})`, onSelect: () => void codeWorkbench.runTest(test) }))}
          />
        )}
        {file && !file.planId && (
          <Menu
            align="end"
            trigger={<IconButton icon={Sparkles} label="Format or check" />}
            entries={[
              { label: "Format with Prettier", onSelect: () => void codeWorkbench.formatOrLint("prettier") },
              { label: "Check with ESLint", onSelect: () => void codeWorkbench.formatOrLint("eslint") },
            ]}
          />
        )}
        {isChanged && <IconButton icon={Undo2} label="Take my changes back" onClick={codeWorkbench.takeBack} />}
        {file && (
          <Button kind="primary" icon={Save} disabled={!isChanged} isBusy={busyKey.startsWith("save")} onClick={codeWorkbench.save}>
            Save
          </Button>
        )}
      </div>
      {file && <Conflicts text={file.buffer} />}
      {file ? (
        <Suspense fallback={<HostLostNote />}>
          <CodeEditorPanel
            key={`${cwd}:${file.planId}:${file.relPath}`}
            filePath={file.relPath}
            value={file.buffer}
            errors={file.errors}
            wantedLine={file.wantedLine}
            onPlaced={codeWorkbench.noteCursorPlaced}
            onChange={codeWorkbench.edit}
            onSave={() => void codeWorkbench.save()}
          />
        </Suspense>
      ) : (
        <FileList cwd={cwd} />
      )}
    </div>
  );
}

/** The places where two changes met, one after the other. */
function Conflicts({ text }: { text: string }) {
  // Read anew from the text on each render, so no list of open conflicts has to be kept in step
  // with typing.
  const blocks = parseMergeConflictBlocks(text);
  // One conflict is offered at a time. Once its choice has changed the buffer, the next one comes
  // first here.
  const [block] = blocks;
  if (!block) return null;
  // The index belongs to exactly this text, so both are taken from the same render. The result
  // goes through `edit` like typed text and reaches the editor as a change that can be undone.
  const choose = (choice: ConflictChoice) => () => codeWorkbench.edit(resolveMergeConflictBlock(text, block.index, choice));
  return (
    <div data-tone="waiting" className="flex flex-wrap items-center gap-2 border-b border-tone/25 bg-tone/8 px-3 py-1.5">
      <span className="min-w-0 flex-1">
        Line {block.startLine} was changed twice ({blocks.length} left)
      </span>
      <Button size="small" onClick={choose("current")}>Keep {block.currentLabel === "HEAD" ? "the first" : block.currentLabel}</Button>
      <Button size="small" onClick={choose("incoming")}>Take {block.incomingLabel}</Button>
      <Button size="small" onClick={choose("both")}>Both</Button>
    </div>
  );
}
