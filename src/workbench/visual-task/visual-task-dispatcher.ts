import { z } from "zod";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { observable, type Listener, type Observable } from "#platform/state/observable.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { withProgramsTurn } from "#projects/coder/programs-turn.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { canTakeTasks, findTargetEngine, visualTargetEngines, type VisualTargetEngine } from "./target-engines.ts";
import { buildVisualToCodeContract, type VisualSelection, type VisualTask } from "./visual-contract.ts";

type VisualDiff = Readonly<Record<string, unknown>> & { capturedAt?: number };

interface VisualTaskState {
  activeEngine: string;
  lastSelection: VisualSelection | null;
  lastVisualDiff: VisualDiff | null;
  lastDispatchAt: number | null;
  lastDispatchSummary: string | null;
}

interface Dispatch extends VisualTask {
  /** The folder of the project that it is for. */
  cwd: string;
  /** What the owner has pointed at last, unless it is given; null for a task that is about nothing of that kind. */
  selection?: VisualSelection | null;
  /** Takes the task to the chat, where no coding program gets it. */
  onNativeDispatch?: (compiledPrompt: string) => void;
}

const longestSummary = 72;
const folderOnScreen = () => projectOnScreen()?.path ?? "";
const chosenEngine = storedRecord({ key: "daravor_visual_target_engine_v1", schema: z.string(), initial: "" });

/** Brings what the owner asks for by pointing at a page to the program that he has chosen for it. */
export class VisualTaskDispatcher implements Observable<VisualTaskState> {
  readonly #state = observable<VisualTaskState>({
    activeEngine: findTargetEngine(chosenEngine.getState()).id,
    lastSelection: null, lastVisualDiff: null, lastDispatchAt: null, lastDispatchSummary: null,
  });

  /** The project in which he has pointed at it. */
  #folder = "";

  constructor() {
    // The owner may choose in another window.
    chosenEngine.subscribe((id) => this.#state.update((state) => ({ ...state, activeEngine: findTargetEngine(id).id })));
  }

  getState = (): VisualTaskState => this.#state.getState();
  subscribe = (listener: Listener<VisualTaskState>): (() => void) => this.#state.subscribe(listener);

  getActiveEngineMeta(): VisualTargetEngine {
    return findTargetEngine(this.getState().activeEngine);
  }

  setActiveEngine(id: string): void {
    if (!visualTargetEngines.some((engine) => engine.id === id)) return;
    chosenEngine.update(() => id);
    this.#turnTo(folderOnScreen());
    this.syncContextToMain();
  }

  recordVisualSelection(selection: VisualSelection): void {
    this.#turnTo(folderOnScreen());
    this.#change({ lastSelection: { updatedAt: Date.now(), ...selection } });
  }

  recordVisualDiff(diff: VisualDiff): void {
    this.#turnTo(folderOnScreen());
    this.#change({ lastVisualDiff: { capturedAt: Date.now(), ...diff } });
  }

  /** `sentTo` names the program that has the task, "" for none. */
  async dispatchVisualTask({ cwd, onNativeDispatch, selection: given, ...task }: Dispatch) {
    this.#turnTo(cwd);
    const selection = given === undefined ? this.getState().lastSelection : given;
    const { id: engine, label, shortLabel, mode } = this.getActiveEngineMeta();
    const { compiledPrompt } = buildVisualToCodeContract({ ...task, engine, selection });
    this.#change({ lastDispatchAt: Date.now(), lastDispatchSummary: `${shortLabel}: ${task.instruction.trim().slice(0, longestSummary)}` });
    const title = `Quendrel Studio → ${label} (${task.sectionTitle || "Visual Task"})`;
    const isSent = mode === "sidekick_mcp" && (await handToProgram(engine, cwd, title, compiledPrompt));
    if (!isSent) onNativeDispatch?.(compiledPrompt);
    return { ok: true, engine, mode, compiledPrompt, sentTo: isSent ? label : "" };
  }

  /** Coding programs can ask the studio what its owner points at. */
  syncContextToMain(): void {
    const { activeEngine, lastSelection: visualSelection, lastVisualDiff: visualDiff } = this.getState();
    void getShellBridge()?.studioUpdateSidekickContext?.({ projectPath: this.#folder, activeEngine, visualSelection, visualDiff }).catch(() => {});
  }

  /** What he has pointed at in one project is nothing to another, which may be another company's. */
  #turnTo(folder: string): void {
    if (folder === this.#folder) return;
    this.#folder = folder;
    this.#state.update((state) => ({ ...state, lastSelection: null, lastVisualDiff: null }));
  }

  #change(change: Partial<VisualTaskState>): void {
    this.#state.update((state) => ({ ...state, ...change }));
    this.syncContextToMain();
  }
}

export const visualTaskDispatcher = new VisualTaskDispatcher();

/** False where the program can't get it. */
async function handToProgram(platform: string, cwd: string, title: string, content: string): Promise<boolean> {
  const shell = getShellBridge();
  const send = shell?.sendBridgeMessage;
  const bridge = await shell?.bridgeGetState?.().catch(() => null);
  // The task would wait for ever, and the screen says that the chat stands in.
  if (!send || (bridge && !canTakeTasks({ id: platform }, bridge.programs, cwd))) return false;
  const project = projectInFolder(cwd);
  const ofProject = project && { projectId: project.id };
  try {
    await withProgramsTurn({ ...ofProject, milestoneTitle: title, summary: title, fullPayload: content }, () =>
      send({ type: "task_directive", title, content, targetPlatform: platform, ...(cwd && { projectPath: cwd }) }));
    return true;
  } catch {
    return false;
  }
}
