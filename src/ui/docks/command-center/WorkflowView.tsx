/*
 * Lists a bot's places as cards and below them its checklist as ordered steps, with a hint only
 * when both are empty. It keeps no state: the places come in already looked up, and clicks go back
 * to the parent through `onInspect` and `onBack`. Tone and label come from `atlasStatusStyle` for
 * places and from `stepSigns` for steps.
 */
import { ArrowLeft, Circle, CircleAlert, CircleCheck, CirclePlay, type LucideIcon } from "lucide-react";
import type { ChecklistStep } from "#bots/manager/checklist.ts";
import { atlasStatusStyle } from "#workbench/atlas/atlas-status-style.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Card } from "../../kit/layout/Card.tsx";
import { ScrollArea } from "../../kit/layout/ScrollArea.tsx";
import { ProgressBar } from "../../kit/signs/ProgressBar.tsx";
import type { Tone } from "../../kit/tone.ts";
import type { BotDockEntry } from "./bots/bot-dock-entry.ts";
import type { SectionInspectorSelection } from "./inspected-section.ts";

interface WorkflowViewProps {
  /**
   * Only its name and its checklist are read here.
   */
  bot: BotDockEntry;
  /** What of the app it has. */
  places: readonly SectionInspectorSelection[];
  /**
   * Gets the very object from `places` whose card was opened.
   */
  onInspect: (place: SectionInspectorSelection) => void;
  /**
   * The parent has to let go of the bot; this view can't close itself.
   */
  onBack: () => void;
}

/**
 * Being a `Record` over the status type, it stops compiling when a status is added there without a
 * sign here. The label is read out in place of the icon, so it has to make sense alone.
 */
const stepSigns: Record<ChecklistStep["status"], { icon: LucideIcon; tone: Tone; label: string }> = {
  done: { icon: CircleCheck, tone: "done", label: "Done" },
  in_progress: { icon: CirclePlay, tone: "running", label: "In work" },
  failed: { icon: CircleAlert, tone: "failed", label: "Failed" },
  pending: { icon: Circle, tone: "neutral", label: "To do" },
};

/** What one bot has to do: its places of the app, and the steps of its own list. */
export function WorkflowView({ bot: { name, autonomousChecklist: steps }, places, onInspect, onBack }: WorkflowViewProps) {
  return (
    <ScrollArea label={`Tasks of ${name}`} className="flex flex-col gap-3 p-3">
      <div className="flex items-center gap-2">
        <h2 className="min-w-0 flex-1 truncate text-title font-semibold">{name}</h2>
        <Button size="small" icon={ArrowLeft} onClick={onBack}>Map</Button>
      </div>
      {places.length === 0 && steps.length === 0 && <p className="text-soft">Nothing to do yet. Drag a section of the map onto this bot, or choose one and press “Assign to…”.</p>}
      {places.map((place) => {
        // `id` is also the React key, so it has to be unique among the places. `progressPct`
        // counts to 100 while the bar is given a fraction: 45 becomes 0.45.
        const { id, title, route, status, progressPct } = place;
        const { label, tone } = atlasStatusStyle(status);
        return (
          <Card key={id} tone={tone} title={title} onOpen={() => onInspect(place)} aside={label}>
            <p className="pb-1.5 font-mono text-label text-soft">{route}</p>
            <ProgressBar label={`Progress of ${title}`} value={progressPct / 100} tone={tone} isThin />
          </Card>
        );
      })}
      {steps.length > 0 && (
        <ol aria-label="Steps" className="flex flex-col gap-1.5">
          {steps.map(({ id, step, status }) => {
            // The capital letter is needed: JSX takes a lowercase tag for an HTML element, not for
            // a component in a variable.
            const { icon: Icon, tone, label } = stepSigns[status];
            return (
              <li key={id} data-tone={tone} className="flex gap-2">
                <span className="flex h-lh shrink-0 items-center text-tone"><Icon aria-label={label} /></span>
                <span className={status === "done" ? "text-soft" : undefined}>{step}</span>
              </li>
            );
          })}
        </ol>
      )}
    </ScrollArea>
  );
}
