/*
 * Prepares and sends the request for one step of a run. It has the step's model chosen, or ends
 * with an error if the run is halted, then adds files to the history, shortens them to what that
 * model can read, adds a picture where one is needed and asks. The teacher's part is noted on the
 * run.
 */
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { getSessionIntentClassification } from "#conversation/intent/session-intent.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { findVerifiedHiveWorkflow } from "#knowledge/playbooks/playbook-lookup.ts";
import type { ChatCompletion } from "#models/clients/stream-callbacks.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { TurnRun } from "../turn-run.ts";
import { askModel } from "./ask-model.ts";
import { fitFiles } from "./fit-files.ts";
import { withFilesAtHand } from "./files-at-hand.ts";
import { requestHistory, roomForFiles, roomForTexts } from "./page-readings.ts";
import type { StepModels } from "./step-model.ts";
import { withPicture } from "./step-picture.ts";

const outOfTeacherSteps =
  'I stopped, because the cloud model has done all the steps that it may in one task, and your own model has not got to the end since. Say "continue" and both go on.';

/** Asks the model of this step, with all that it should know and see. */
export async function nextReply(run: TurnRun, models: StepModels, stallsInARow: number): Promise<ChatCompletion> {
  const settings = loadSettings();
  const hasKnownWorkflow = findVerifiedHiveWorkflow(run.goal, dockedBrowserAgent.getState().currentUrl) !== null;
  // Mere chat counts as covered here, so that it is no miss that calls for the teacher. The
  // picture below goes by hasKnownWorkflow alone.
  const { chosen, teacherStep, halted } = models.next(settings, hasKnownWorkflow || isOnlyChat(run), stallsInARow);
  if (halted) {
    dockedBrowserAgent.logActivity("loop_halt", halted, { status: "blocked" });
    return { ok: false, text: "", isAborted: false, error: outOfTeacherSteps };
  }
  const isTeacher = teacherStep !== "";
  // Set anew at each step, or a local reply would keep the teacher's prefix.
  run.stepPrefix = isTeacher ? `[🎓 Cloud Teacher ${teacherStep}] ` : "";
  if (isTeacher) {
    // Later teacher steps leave this as it is: it holds the first one's model and how many steps
    // were recorded before it.
    run.teacher ??= { model: chosen.model, recordedBefore: run.recordedSteps.length };
    chatStore.patchMessage(run.sessionId, run.replyId, { liveStepStatus: `${run.stepPrefix}${chosen.model} helps the local model out` });
  }
  const withFiles = withFilesAtHand(run, requestHistory(run, chosen), roomForTexts(chosen));
  // Has to follow the adding of files, whose texts it shortens; the goal serves as the question
  // that picks the part to keep.
  const history = fitFiles(withFiles, roomForFiles(chosen), run.goal);
  dockedBrowserAgent.forgetVisibleText(history.map(({ content }) => content));
  const messages = await withPicture(history, settings, { chosen, isTeacher, hasKnownWorkflow, stallsInARow });
  return askModel(run, messages, chosen);
}

/** There is no way to be shown, so the owner's words needn't leave his computer, nor cost anything. */
function isOnlyChat({ sessionId, stepLog }: TurnRun): boolean {
  // Once a step is logged, the run no longer counts as mere chat, whatever its classification.
  return stepLog.length === 0 && getSessionIntentClassification(sessionId)?.kind === "casual_chat";
}
