/*
 * Draws one place of the app as a card, closed or opened by isSelected, which the parent holds.
 * The status decides the tone, the badge and which action the footer offers. An assigned bot takes
 * the place of that action: its name is shown instead of a button. Without a bot, a place that
 * needs testing offers the QA run, and the other statuses lead to planning the next step.
 */
import { Eye } from "lucide-react";
import type { AtlasModuleCard, AtlasModuleStatus } from "#workbench/atlas/atlas-modules.ts";
import { classes } from "../../../kit/classes.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Pill } from "../../../kit/signs/Pill.tsx";
import type { Tone } from "../../../kit/tone.ts";

/**
 * Typed as a Record over the status, so a new status doesn't compile until it has a tone. The
 * card's border and its pill both read from here.
 */
const moduleTones: Record<AtlasModuleStatus, Tone> = {
  complete_tested: "done", needs_testing: "waiting", partially_coded: "running", planning: "failed",
};

interface ModuleCardProps {
  module: AtlasModuleCard;
  isSelected: boolean;
  onSelect: () => void;
  onRunQa: () => void;
  onPlanNextStep: () => void;
  /** Missing where its page can't be shown. */
  onLook?: (() => void) | undefined;
}

/** A place of the app. Selected, it tells what was planned there and which files make it. */
export function ModuleCard({ module, isSelected, onSelect, onRunQa, onPlanNextStep, onLook }: ModuleCardProps) {
  const { title, route, status, progressPct, fileCount, assignedBotName, planSummary, files } = module;
  // The title button's after: layer is stretched over the whole article, which is relative for
  // that reason. The other buttons are relative too, to lie above that layer; without it a tap on
  // them would only select the card. The opened card lists the first eight files, so with 12 files
  // the count says 12 and four go unlisted.
  return (
    <article
      data-tone={moduleTones[status]}
      className={classes(
        "relative rounded-control border bg-raised p-3",
        isSelected ? "border-accent" : status === "planning" ? "border-dashed border-tone/50" : "border-line",
      )}
    >
      <header className="flex items-start gap-2">
        <h3 className="min-w-0 flex-1 font-semibold wrap-anywhere">
          {/* A tap anywhere on the card selects it, but for its buttons. */}
          <button
            type="button"
            aria-expanded={isSelected}
            onClick={onSelect}
            className="text-left outline-none after:absolute after:inset-0 after:rounded-control focus-visible:after:outline-2 focus-visible:after:outline-accent"
          >
            {title}
          </button>
        </h3>
        <Pill tone={moduleTones[status]}>{badgeOf(module)}</Pill>
      </header>
      <p className="mt-0.5 truncate text-soft">{`${fileCount} ${fileCount === 1 ? "file" : "files"} · ${route}`}</p>
      {isSelected && (
        <div className="mt-2 flex flex-col gap-1">
          <p>{planSummary}</p>
          <ul className="text-soft">{files.slice(0, 8).map((file) => <li key={file} className="font-mono text-code wrap-anywhere">{file}</li>)}</ul>
          {onLook && <Button size="small" icon={Eye} className="relative mt-1 self-start" onClick={onLook}>Look at it</Button>}
        </div>
      )}
      <footer className="mt-2 flex min-h-control-small items-center justify-between gap-2">
        {assignedBotName ? <span className="truncate">{`⚡ ${assignedBotName}`}</span> : (
          <Button size="small" className="relative" onClick={status === "needs_testing" ? onRunQa : onPlanNextStep}>
            {status === "needs_testing" ? "Run QA" : "+ Assign Bot"}
          </Button>
        )}
        <span className="text-soft tabular-nums">{`${progressPct}%`}</span>
      </footer>
    </article>
  );
}

/**
 * Only the coding badge carries the progress, such as "CODING 40%"; the footer shows the
 * percentage for every status.
 */
function badgeOf({ status, progressPct }: AtlasModuleCard): string {
  const badges = { complete_tested: "BUILT", needs_testing: "NEEDS QA", partially_coded: `CODING ${progressPct}%`, planning: "PLANNING" };
  return badges[status];
}
