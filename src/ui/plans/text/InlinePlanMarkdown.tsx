import { FileCode } from "lucide-react";
import { Fragment, useMemo, type ReactNode } from "react";
import { normalizeRepoPath } from "#common/projects/repo-path.ts";
import { isRepositoryPath } from "#plans/blueprint/file-paths.ts";
import type { InlineToken } from "../../chat/markdown/inline-tokens.ts";
import { MarkdownHooksContext, type MarkdownHooks } from "../../chat/markdown/markdown-hooks.ts";
import { renderInlineMarkdown } from "../../chat/markdown/render-inline-markdown.tsx";
import type { Tone } from "../../kit/tone.ts";

/** Gets a path as seen from the project's folder. */
export type OpenPlanFile = (path: string) => void;

interface InlinePlanMarkdownProps {
  text: string;
  /** Makes the files that the text names clickable. */
  onOpenFile?: OpenPlanFile;
}

/** One line of a plan, such as a step. */
export function InlinePlanMarkdown({ text, onOpenFile }: InlinePlanMarkdownProps) {
  const hooks = useMemo((): MarkdownHooks => ({ holdsPictures: true, drawToken: planTokenDrawer(onOpenFile) }), [onOpenFile]);
  return <MarkdownHooksContext value={hooks}>{renderInlineMarkdown(text)}</MarkdownHooksContext>;
}

/** Draws what plans have beyond other texts: the marks of changed files, and the files. */
export function planTokenDrawer(onOpenFile?: OpenPlanFile): (token: InlineToken) => ReactNode {
  return ({ kind, text }) => {
    if (kind === "text" && impactMark.test(text)) return <MarkedText text={text} />;
    if (kind === "code" && onOpenFile && isRepositoryPath(text)) return <FileChip path={normalizeRepoPath(text)} onOpen={onOpenFile} />;
    return null;
  };
}

const impactMark = /\[(new|modify|delete)\]/i;
const impactTones: Record<string, Tone> = { NEW: "done", MODIFY: "waiting", DELETE: "failed" };

function MarkedText({ text }: { text: string }) {
  return text.split(impactMark).map((piece, index) => {
    // Between the pieces stand the words of the marks.
    if (index % 2 === 0) return <Fragment key={index}>{piece}</Fragment>;
    const word = piece.toUpperCase();
    return (
      <span key={index} data-tone={impactTones[word]} className="rounded-inner bg-tone/12 px-1 py-px text-label font-semibold text-tone">
        {word}
      </span>
    );
  });
}

function FileChip({ path, onOpen }: { path: string; onOpen: OpenPlanFile }) {
  const nameStart = path.lastIndexOf("/") + 1;
  return (
    <button
      type="button"
      title={`Open ${path} in Veru Ruzovu`}
      // The line around it may do something of its own on a click.
      onClick={(event) => {
        event.stopPropagation();
        onOpen(path);
      }}
      onKeyDown={(event) => {
        if (event.key === "Enter" || event.key === " ") event.stopPropagation();
      }}
      className="inline-flex max-w-full items-center rounded-inner border border-line bg-raised px-1 align-bottom font-mono text-[0.88em] hover:border-line-strong hover:bg-hover"
    >
      <FileCode aria-hidden className="mr-1 size-3.5 text-soft" />
      {/* Where there is little room, the name of the file is what counts. */}
      <span className="min-w-0 shrink-9999 truncate">{path.slice(0, nameStart)}</span>
      <span className="min-w-0 truncate">{path.slice(nameStart)}</span>
    </button>
  );
}
