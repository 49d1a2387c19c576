/*
 * Shows a linked Markdown document as a card with a summary, and opens it in a dialog. The source
 * passes through useMediaAddress, its address through useFileText, and the text through
 * summarizeMarkdownDoc. Until the text is there, the card makes do with the label and "Reading…";
 * the dialog exists as soon as the address is ready.
 */
import { FileText, FileX } from "lucide-react";
import { useState } from "react";
import { counted } from "#common/text/counted.ts";
import { summarizeMarkdownDoc, type MarkdownDocSummary } from "../../markdown/markdown-doc-summary.ts";
import { HeldMedia, MediaCard } from "../MediaCard.tsx";
import { useMediaAddress } from "../use-media-address.ts";
import { DocumentDialog } from "./DocumentDialog.tsx";
import { useFileText } from "./use-file-text.ts";

interface MarkdownDocCardProps {
  /** As the reply names it, perhaps with a line at its end. */
  source: string;
  label: string;
}

/** Sums up a Markdown document; a click shows it. */
export function MarkdownDocCard({ source, label }: MarkdownDocCardProps) {
  // A line reference is no part of the file's address, so it is cut off: "plan.md:12:5" and
  // "plan.md#L3-L9" both become "plan.md".
  const media = useMediaAddress("file", source.replace(/(?:(?::\d+){1,2}|#L\d+(?:-L?\d+)?)$/, ""), label);
  // With null nothing is fetched, so a document that is held stays unread until its load is
  // called. The hook still runs on each render, as React needs the same hooks in the same order;
  // the early returns come after it.
  const file = useFileText(media.state === "ready" ? media.address : null);
  const [isOpen, setIsOpen] = useState(false);
  if (media.state === "held") return <HeldMedia title={label} host={media.host} onLoad={media.load} />;
  if (media.state === "refused" || file === "failed") {
    return <MediaCard icon={FileX} title="The file is gone, or not in a folder that is open to the studio" note="" labelInText="Not found" />;
  }
  const summary = file && summarizeMarkdownDoc(file.text, label);
  return (
    <>
      <MediaCard
        icon={FileText}
        title={summary?.title ?? label}
        note={summary ? describe(summary) : "Reading…"}
        onOpen={() => setIsOpen(true)}
      />
      {media.state === "ready" && (
        <DocumentDialog
          kind="file"
          address={media.address}
          fileName={/\.md$/i.test(label) ? label : `${label}.md`}
          isOpen={isOpen}
          onClose={() => setIsOpen(false)}
        />
      )}
    </>
  );
}

/**
 * Tasks go before sections, and sections before lines: 2 checked of 5 gives "2 of 5 tasks done",
 * no tasks and 4 headings give "4 sections". With a single heading or none, the lines are counted.
 */
function describe({ lineCount, headingCount, checkedTasks, totalTasks }: MarkdownDocSummary): string {
  if (totalTasks > 0) return `${checkedTasks} of ${totalTasks} tasks done`;
  return headingCount > 1 ? `${headingCount} sections` : counted(lineCount, "line");
}
