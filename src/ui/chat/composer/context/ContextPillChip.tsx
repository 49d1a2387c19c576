import { FileCode, FolderGit2, Globe, Microscope, Plug, ScrollText, type LucideIcon } from "lucide-react";
import type { ContextPill, PillCategory } from "#conversation/session/context-pill.ts";
import { ComposerChip } from "../ComposerChip.tsx";

const icons: Partial<Record<PillCategory, LucideIcon>> = {
  project: FolderGit2,
  browser: Globe,
  xray: Microscope,
  mcp: Plug,
  skill: ScrollText,
  file: FileCode,
  // What diagnostics are called begins with a sign of its own.
};

interface ContextPillChipProps {
  pill: ContextPill;
  onRemove: () => void;
}

export function ContextPillChip({ pill: { category, token, label }, onRemove }: ContextPillChipProps) {
  return (
    <ComposerChip
      tone={category === "diagnostics" ? "failed" : "running"}
      icon={icons[category]}
      description={label}
      removeLabel="Remove context pill"
      onRemove={onRemove}
    >
      {shownToken(token)}
    </ComposerChip>
  );
}

/** Of a long path its end tells more than its beginning. */
function shownToken(token: string): string {
  const path = token.startsWith("@") ? token.slice(1).split("/") : [];
  return path.length > 2 ? `@…/${path.slice(-2).join("/")}` : token;
}
