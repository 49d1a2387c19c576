/*
 * Shows how much of a plan's open work a small model could do, and which model that would be. The
 * steps are sorted by splitChecklistIntoTiers from the text of the revision, and
 * pickTierAOffloadProvider names the model from the settings and the state of the local model
 * host. Both are followed live, so the sentence about the model changes when Ollama comes or goes.
 */
import type { PlanRevision } from "#common/plans/plan-record.ts";
import { localModelHost } from "#models/local/local-model-host.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { ProgressBar } from "../../../kit/signs/ProgressBar.tsx";
import { InlinePlanMarkdown } from "../../text/InlinePlanMarkdown.tsx";
import { pickTierAOffloadProvider, splitChecklistIntoTiers, type TieredTask } from "./checklist-tiers.ts";

/** Which open steps a small model could take off the owner's coding program. */
export function PlanEffort({ planId, revision: { markdown } }: { planId: string; revision: PlanRevision }) {
  const settings = useServiceState(currentSettings);
  const [localOllamaOnline, activeLocalModelId] = useServiceState(localModelHost, ({ ollamaOnline, activeOllamaModel }) =>
    [ollamaOnline, activeOllamaModel] as const);
  // The file name only goes into `planFileName` and `detected`, and neither is read here.
  const split = splitChecklistIntoTiers(`${planId}.md`, markdown);
  const { totalTasks, tierACount, estimatedIdeQuotaSavedPct } = split;
  // The same test as for the counts, so the two lists below hold tierACount and the remaining open
  // steps.
  const open = split.tasks.filter(({ checked }) => !checked);
  // The total counts open steps only, so zero can mean that there are none or that all are done;
  // `tasks` holds the done ones too and tells these apart. Returning here also keeps the bar below
  // from dividing by zero.
  if (totalTasks === 0) return <p className="text-soft">{split.tasks.length === 0 ? "This plan has no steps." : "Every step is done."}</p>;

  const { modelId, isZeroCreditLocal, wholesaleUsdPerTurnEstimate, reason } = pickTierAOffloadProvider({
    settings, localOllamaOnline, activeLocalModelId,
  });
  return (
    <>
      <p>{`${tierACount} of ${totalTasks} open steps are simple enough for a small model. That saves about ${estimatedIdeQuotaSavedPct}% of your coding program's quota.`}</p>
      <ProgressBar label="Simple steps" value={tierACount / totalTasks} tone="done" />
      {tierACount > 0 && (
        <p className="text-soft" title={reason}>
          {isZeroCreditLocal ? `${modelId} on this computer can do them for nothing.` : `${modelId} can do them, for about $${wholesaleUsdPerTurnEstimate} each time it is asked.`}
        </p>
      )}
      <TaskList title="Simple" tasks={open.filter(({ tier }) => tier === "tier_a_mechanical")} />
      <TaskList title="Needs care" tasks={open.filter(({ tier }) => tier === "tier_b_architectural")} />
    </>
  );
}

/**
 * Draws nothing for an empty list, not even the heading. The first task's rationale can serve as
 * the hint for the whole list, because all steps of one tier share the same text.
 */
function TaskList({ title, tasks }: { title: string; tasks: readonly TieredTask[] }) {
  const [first] = tasks;
  if (!first) return null;
  return (
    <section aria-label={title} className="pt-2">
      <h3 className="caps" title={first.rationale}>{`${title} · ${tasks.length}`}</h3>
      <ul className="mt-1 flex list-disc flex-col gap-1 pl-4 marker:text-faint">
        {tasks.map((task) => (
          <li key={task.id} className="wrap-anywhere">
            <InlinePlanMarkdown text={task.title} />
          </li>
        ))}
      </ul>
    </section>
  );
}
