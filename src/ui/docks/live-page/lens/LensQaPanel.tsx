/*
 * Checks a running app from outside and puts what it finds into notes that the parent holds. A
 * health check asks the shell to call an address, a recording goes from the page through the
 * recorder into a saved flow, and two pictures of the view are laid over each other. Changes go
 * out through onNote and outcomes through onStatus, so the panel keeps no state of its own. Calls
 * to the shell end without a word where there is no bridge.
 */
import { Camera, Circle, FileDown, HeartPulse, RotateCcw, Square } from "lucide-react";
import type { RefObject } from "react";
import type { PlanChecklistItem } from "#common/plans/plan-record.ts";
import type { QaFlowStep } from "#common/operations/live-page-operations.ts";
import { oneLine } from "#common/text/one-line.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Form } from "../../../kit/fields/Form.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { sendPanelPrompt } from "../../app/send-panel-prompt.ts";
import type { LiveWebviewHandle } from "../LiveWebview.tsx";
import { BeforeAfter } from "./BeforeAfter.tsx";
import { recordSteps, stopRecording } from "./qa-recorder.ts";
import type { LensNotes } from "./use-lens-notes.ts";

interface LensQaPanelProps {
  /** The project folder. */
  cwd: string;
  projectTitle: string;
  card: { slug: string; title: string };
  activeRoute: string;
  lastGreenTag: string | null;
  /** The project's last check before going live has passed. */
  readyToShip: boolean;
  checklist: readonly PlanChecklistItem[];
  /** The app's real address, where the project names one. */
  productionUrl: string;
  /**
   * Null while no page is open. Each action reads it when it runs, since a changed ref draws
   * nothing anew.
   */
  view: RefObject<LiveWebviewHandle | null>;
  notes: LensNotes;
  /**
   * Gets just the fields that differ, so the parent has to merge them into the notes and not
   * replace these.
   */
  onNote: (change: Partial<LensNotes>) => void;
  /** "" once the app runs again. */
  onProductionFault: (line: string) => void;
  onStatus: (text: string) => void;
}

/** Looks at the app from outside: as it runs for others, as it is used, and as it looked before. */
export function LensQaPanel(props: LensQaPanelProps) {
  const { cwd, card, activeRoute, view, notes, onNote, onStatus } = props;
  const { isRecording, steps, before, after } = notes;
  // An emptied field is "" and stays empty; with || the project's address would come back while
  // the owner is still deleting.
  const address = notes.address ?? props.productionUrl;

  async function smokeTest() {
    const bridge = getShellBridge();
    if (!bridge || !address.trim()) return;
    // A call that fails becomes null and ends the check, and the fault line from before stays as
    // it was.
    const result = await bridge.invoke("v11:prod-smoke-test", { url: address.trim() }).catch(() => null);
    if (!result) return;
    const { ok, statusCode, latencyMs, faultDetected, faultBeacon } = result;
    // Holds the message itself where there is one, so a single value both decides and is shown.
    // Anything falsy clears the parent's line.
    const fault = faultDetected && faultBeacon?.message;
    props.onProductionFault(fault ? `⚠️ Live Prod Fault (${statusCode}): ${fault}` : "");
    // Asked before ok, so that an answer which is ok but carries a fault message isn't called
    // healthy.
    if (fault) {
      onStatus(`⚠️ Production Smoke Test detected fault: HTTP ${statusCode}`);
    } else if (ok) onStatus(`✅ Production Smoke Test healthy: HTTP ${statusCode} in ${latencyMs}ms`);
  }

  async function exportProgress() {
    // An item without a label goes by its id, and no status but "done" counts as done.
    const checklist = props.checklist.map(({ label, id, status }) => ({ text: label || id, done: status === "done" }));
    const done = checklist.filter((item) => item.done).length;
    // Two of three done gives 200 / 3, rounded to 67. An empty checklist would divide by zero, so
    // it stands at 50.
    const progressPct = checklist.length > 0 ? Math.round((100 * done) / checklist.length) : 50;
    // A rejected call goes through asFailure and is then told like a refusal, by its error.
    const exported = await getShellBridge()?.invoke("v11:export-progress-blueprint", {
      cwd, projectTitle: props.projectTitle, activeRoute, lastGreenTag: props.lastGreenTag, flightCheckPassed: props.readyToShip, checklist,
      cards: [{ title: card.title, route: activeRoute, status: "active", progressPct }],
    }).catch(asFailure);
    if (!exported) return;
    if (!exported.ok) return onStatus(exported.error);
    onStatus(`📊 Exported Client Progress Blueprint → ${exported.relPath}`);
    // File managers hide that folder.
    sendWindowEvent("daravor-open-studio-file", { path: exported.relPath });
  }

  async function toggleRecording() {
    const page = view.current;
    // Starts the recorder only when none is running; to stop one, an open page is enough. A start
    // that fails becomes false and is treated like a missing page.
    const isReady = page && (isRecording || (await recordSteps(page).then(() => true, () => false)));
    if (!isReady) {
      // Also reached when the page was closed during a recording: without this the button would
      // stay on "Stop recording".
      onNote({ isRecording: false });
      return onStatus("Open a live page in Lens 2 before recording a QA flow.");
    }
    if (!isRecording) {
      onNote({ isRecording: true });
      return onStatus("🔴 Recording Live Page QA Flow (password/OTP inputs automatically scrubbed)...");
    }
    // Taken back before the waiting, so the button is right whichever of the returns below ends
    // the work.
    onNote({ isRecording: false });
    const recorded = await stopRecording(page).catch(() => []);
    // The page notes its own address first.
    if (recorded.length === 0) return onStatus("Nothing was recorded: the page was closed or doesn't answer.");
    // Slug and route are those from the moment of the click, even if the owner goes elsewhere
    // while the recorder is being stopped.
    const saved = await getShellBridge()?.invoke("v11:save-qa-flow", { cwd, slug: card.slug, route: activeRoute, steps: recorded }).catch(asFailure);
    if (!saved) return;
    if (!saved.ok) return onStatus(saved.error);
    // Takes the steps that saving gave back, not the recorded ones, so the list and doAgain go by
    // the saved flow.
    onNote({ steps: saved.flow.steps });
    onStatus(`✅ Saved DLP-scrubbed QA Flow (${saved.flow.steps.length} steps, ${saved.flow.redactedSensitiveFields} secret(s) scrubbed) → ${saved.relPath}`);
  }

  // Sends the saved steps as numbered lines. Each passes through oneLine first, as a label or
  // value with line breaks would tear the numbering apart.
  function doAgain() {
    // Path and query are dropped. What can't be parsed gives "", and then the sentence about where
    // the app runs falls away.
    const origin = URL.parse(view.current?.getURL() ?? "")?.origin ?? "";
    const request = "Do again in my app what I have recorded, and tell me where it goes another way.";
    void sendPanelPrompt([request, `${origin && `The app runs at ${origin}. `}The steps:`, ...steps.map((step, index) => `${index + 1}. ${oneLine(wordsOf(step))}`)].join("\n"), {
      ownersWords: request, label: "Do again what I have recorded", isAboutWholeProject: true,
    });
  }

  async function capture(which: "before" | "after") {
    if (!view.current) return onStatus("Open Lens 2 Live Page first to capture visual A/B screenshots.");
    try {
      const picture = await view.current.capturePage();
      // "before" and "after" are also the names of the fields in the notes, so one picture can be
      // taken again without losing the other. The comparison shows once both are there.
      onNote({ [which]: picture });
      onStatus(`📸 Captured ${which === "before" ? "Baseline before.png" : "Current after.png"} snapshot.`);
    } catch {
      onStatus("Could not capture webview screenshot.");
    }
  }

  return (
    <div className="flex flex-col gap-3">
      <Form onSubmit={smokeTest} className="flex gap-2">
        <TextInput aria-label="Address of the live app" placeholder="https://" inputMode="url" value={address} onChange={(typed) => onNote({ address: typed })} className="flex-1" />
        <Button type="submit" icon={HeartPulse} disabled={!address.trim()}>Is it healthy?</Button>
      </Form>
      <div className="flex flex-wrap gap-2">
        <Button size="small" icon={isRecording ? Square : Circle} aria-pressed={isRecording} onClick={toggleRecording}>
          {isRecording ? "Stop recording" : "Record what I do"}
        </Button>
        <Button size="small" icon={Camera} onClick={() => capture("before")}>Picture before</Button>
        <Button size="small" icon={Camera} onClick={() => capture("after")}>Picture after</Button>
        <Button size="small" icon={FileDown} onClick={exportProgress}>Progress for a client</Button>
      </div>
      {steps.length > 0 && (
        <>
          <ol aria-label="Recorded steps" className="list-decimal pl-5 text-soft">
            {steps.map((step, index) => <li key={index} className="wrap-anywhere">{wordsOf(step)}</li>)}
          </ol>
          <Button size="small" icon={RotateCcw} onClick={doAgain} className="w-fit">{`Have ${BrandConfig.assistantName} do it again`}</Button>
        </>
      )}
      {before && after && <BeforeAfter before={before} after={after} />}
    </div>
  );
}

/**
 * The first of label, address and selector that isn't empty names the step, so one that opens a
 * page shows its address. Typing Ann into Name reads: type Name “Ann”. A secret shows the mark in
 * place of any value, and empty parts drop out.
 */
function wordsOf({ action, label, selector, value, url, isSecret }: QaFlowStep): string {
  return [action, label || url || selector, isSecret ? "(kept secret)" : value && `“${value}”`].filter(Boolean).join(" ");
}
