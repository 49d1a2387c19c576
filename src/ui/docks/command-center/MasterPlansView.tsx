import { FilePlus2, Palette, RefreshCcwDot, Save } from "lucide-react";
import { useState } from "react";
import { themeTemplates } from "#common/projects/theme-templates.ts";
import { appAtlas } from "#workbench/atlas/app-atlas.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { TextArea } from "../../kit/fields/TextArea.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Banner } from "../../kit/layout/Banner.tsx";
import { Tabs } from "../../kit/layout/Tabs.tsx";
import { Spinner } from "../../kit/signs/Spinner.tsx";
import { sendPanelPrompt, type SendPanelPrompt } from "../app/send-panel-prompt.ts";
import type { DockWorkspacePlan } from "../app/workspace-plan.ts";
import { NoticeBanner, useNotices } from "./atlas/Notice.tsx";
import { extractThemePlan, initializeMissingPlans, savePlanText } from "./plans/master-plan-actions.ts";
import { settlePlanDraft, usePlanDraft } from "./plans/plan-drafts.ts";
import { findUnreflectedRoutes, isOnlyBegun, projectNameOf, syncDirective } from "./plans/master-plan-texts.ts";

interface MasterPlansViewProps {
  cwd: string;
  plan: Pick<DockWorkspacePlan, "planTitle">;
  onSendPrompt?: SendPanelPrompt;
}

const names: Record<string, string> = { master: "Master", architecture: "Architecture", truth: "Truth", theme: "Theme", sync_diff: "Compare" };

/** The four plan files of the project, and what keeps them together. */
export function MasterPlansView({ cwd, plan: { planTitle }, onSendPrompt = sendPanelPrompt }: MasterPlansViewProps) {
  const { plans, index } = useServiceState(appAtlas);
  const [tab, setTab] = useState("master");
  const [template, setTemplate] = useState(themeTemplates[0]?.id ?? "");
  const notices = useNotices();
  const { isBusy, run } = notices;
  const open = plans.find(({ key }) => key === tab);
  const missing = plans.filter(({ exists }) => !exists);
  const [draft, setDraft] = usePlanDraft(cwd, open?.fileName ?? "");

  if (plans.length === 0) return <div className="m-auto"><Spinner label="Reading the plans" /></div>;

  const isOutdated = draft !== undefined && draft.basedOn !== open?.content;
  const save = () => run(async () => {
    if (!open || !draft) return null;
    const saved = await savePlanText(cwd, open, draft.text);
    const standing = appAtlas.getState().plans.find(({ key }) => key === open.key)?.content ?? draft.text;
    if (saved?.tone === "done") settlePlanDraft(cwd, open.fileName, draft.text, standing);
    return saved;
  });

  return (
    <>
      <NoticeBanner {...notices} />
      {missing.length > 0 && (
        <Banner
          tone="waiting"
          action={(
            <Button size="small" icon={FilePlus2} isBusy={isBusy} onClick={() => void run(() => initializeMissingPlans(cwd, plans, { projectName: projectNameOf(planTitle, cwd), template }))}>
              Write them
            </Button>
          )}
        >
          {`Missing: ${missing.map(({ fileName }) => fileName).join(", ")}`}
        </Banner>
      )}
      <Tabs
        label="Plans of the app"
        tabs={[...plans.map(({ key }) => ({ id: key, label: names[key] ?? key })), { id: "sync_diff", label: "Compare" }]}
        current={tab}
        onChange={setTab}
      >
        {open ? (
          <div className="flex min-h-0 flex-1 flex-col gap-2 p-3">
            <div className="flex flex-wrap items-center gap-2">
              <span className="min-w-0 flex-1 truncate font-mono text-label text-soft">{open.ownFileName ?? open.fileName}</span>
              {open.key === "theme" && (
                <>
                  <Select label="How it should look" options={themeTemplates.map(({ id, label }) => ({ value: id, label }))} value={template} onChange={setTemplate} />
                  <Button size="small" icon={Palette} isBusy={isBusy} onClick={() => void run(() => extractThemePlan(cwd, template, open))}>Take it from the styles</Button>
                </>
              )}
              <Button size="small" kind="primary" icon={Save} isBusy={isBusy} disabled={!draft} onClick={() => void save()}>{isOutdated ? "Replace it with mine" : "Save"}</Button>
            </div>
            {isOutdated && (
              <Banner tone="waiting" action={<Button size="small" onClick={() => setDraft(undefined)}>Take the new text</Button>}>
                This plan has changed on disk since you began.
              </Banner>
            )}
            {open.driftWarning && <p data-tone="waiting" className="text-tone">{open.driftWarning}</p>}
            <TextArea
              aria-label={open.fileName}
              value={draft?.text ?? open.content}
              placeholder={open.exists ? "" : "This plan isn't written yet."}
              onChange={(text) => setDraft({ text, basedOn: draft?.basedOn ?? open.content })}
              className="max-h-none! min-h-0 flex-1 overflow-auto font-mono text-code"
            />
          </div>
        ) : (
          <Comparison isBusy={isBusy} unreflectedRoutes={findUnreflectedRoutes(index, plans)} onSend={() => void run(async () => {
            const isSent = await onSendPrompt(syncDirective(planTitle, plans, findUnreflectedRoutes(index, plans)), {
              ownersWords: "Bring the four plans of the app together.", label: "Bring the four plans together", isAboutWholeProject: true,
            });
            return isSent ? { tone: "waiting", text: "Dispatched 4-Plan Master Sync Diff reconciliation directive to Vid Ovir." } : null;
          })} />
        )}
      </Tabs>
    </>
  );
}

function Comparison({ unreflectedRoutes, isBusy, onSend }: { unreflectedRoutes: readonly string[]; isBusy: boolean; onSend: () => void }) {
  const plans = useServiceState(appAtlas, (atlas) => atlas.plans);
  return (
    <div className="flex flex-col gap-3 overflow-y-auto p-3">
      <ul className="flex flex-col gap-1.5">
        {plans.map(({ fileName, exists, driftWarning, content }) => (
          <li key={fileName} className="flex flex-wrap gap-x-3">
            <span className="w-52 font-mono text-code">{fileName}</span>
            <PlanState {...{ exists, driftWarning, isBegun: isOnlyBegun(content) }} />
          </li>
        ))}
      </ul>
      <p className="text-soft">
        {unreflectedRoutes.length > 0 ? `Not in the master plan: ${unreflectedRoutes.join(", ")}` : "The master plan names every section of the app."}
      </p>
      <Button icon={RefreshCcwDot} kind="primary" isBusy={isBusy} onClick={onSend} className="w-fit">Bring the plans together</Button>
    </div>
  );
}

function PlanState({ exists, driftWarning, isBegun }: { exists: boolean; driftWarning: string | undefined; isBegun: boolean }) {
  const problem = exists ? (driftWarning ?? (isBegun ? "Only begun" : "")) : "Missing";
  return <span data-tone={problem ? "waiting" : "done"} className="text-tone">{problem || "Written"}</span>;
}
