import { ownersWords, stoppedTaskCode, type BridgeMessage, type BridgeProgram, type NewBridgeMessage } from "#common/operations/bridge-operations.ts";
import { mapTexts } from "../../vault/known-secrets.ts";
import type { MessageFromProgram } from "./message-from-program.ts";
import { deliveries, isFromStudio, type Delivery, type MessageStore } from "../message-store.ts";
import type { ProgramStore } from "./program-store.ts";
import type { HideSecrets, ProjectFinder } from "../projects/project-finder.ts";
import { studioPlatform } from "../studio-door.ts";

/** The workbench also keeps whole pages and pictures. */
const longestNote = 4000;

interface DeskParts {
  messages: MessageStore;
  programs: ProgramStore;
  listPrograms(): BridgeProgram[];
  projects: ProjectFinder;
  hideSecrets: HideSecrets;
  readWorkbench(isMeant: (folder: string) => boolean): Readonly<Record<string, unknown>>;
  listOpenFolders(): readonly string[];
  /** After every change that the studio's windows should see. */
  onChange(): void;
  /** A program has opened a project, or has told of it. */
  onProject(program: Pick<BridgeProgram, "projectPath" | "label">): void;
}

/** One connection of a program: each of its windows has its own. */
export interface Caller {
  programId: string;
  connection: string;
  /** What it has open, "" while that isn't known. */
  folder: string;
  isOpen(connection: string): boolean;
}

/** Where programs fetch their tasks and hand in their reports. */
export class ProgramDesk {
  readonly #parts: DeskParts;
  readonly #waiting = new Set<() => void>();

  constructor(parts: DeskParts) {
    this.#parts = parts;
  }

  /** From the studio or its owner, to whichever program it is for. `studioId` is that of another computer's studio, if it comes from there. */
  post(given: NewBridgeMessage, studioId?: string): BridgeMessage {
    const { messages, listPrograms, projects, onChange } = this.#parts;
    const isNew = !given.id || !messages.find(given.id);
    // A task that names no project belongs to the owner's active one, where a program works on it.
    const active = isNew && !given.projectPath && isFromStudio({ sender: given.sender ?? "daravor" }) ? projects.activeFolder() : "";
    const isAtWork = active !== "" && listPrograms().some(({ projectPath }) => projects.isSame(projectPath, active));
    const projectPath = isAtWork ? active : given.projectPath;
    const isStop = given.type === "stop_work";
    const isStopped = given.targetPlatform
      ? ({ type, targetPlatform }: BridgeMessage) => type === ownersWords && targetPlatform === given.targetPlatform
      : (task: BridgeMessage) => !projectPath || !task.projectPath || projects.isSame(task.projectPath, projectPath);
    // Another studio takes back only what it has given out itself.
    if (isStop) messages.stopWork((task, giver) => isStopped(task) && (!studioId || giver === studioId));
    const message = messages.post({ ...given, projectPath, ...(isStop && { status: "verified" }) }, studioId);
    this.wake();
    onChange();
    return message;
  }

  /** Whoever waits looks again. */
  wake(): void {
    for (const look of [...this.#waiting]) look();
  }

  /** The next message for this program, as soon as there is one. Null when none came in time, or it has to stop what it is at. */
  async next(caller: Caller, { waitMs, signal }: { waitMs: number; signal: AbortSignal }): Promise<Delivery | null> {
    const { messages, onChange } = this.#parts;
    messages.confirm(caller.connection);
    if (messages.leaveOwnersWords(caller.connection)) onChange();
    // Node forgets an AbortSignal.timeout() that only AbortSignal.any() knows: the program would wait for ever.
    const limit = new AbortController();
    const timer = setTimeout(() => limit.abort(), waitMs);
    const overdue = AbortSignal.any([signal, limit.signal]);
    try {
      while (!signal.aborted && messages.stoppedTasks(caller).length === 0) {
        const delivery = this.#take(caller);
        if (delivery) {
          onChange();
          // The program hung up before it had all of it.
          signal.addEventListener("abort", () => {
            messages.putBack(delivery.message.id);
            onChange();
            this.wake();
          }, { once: true });
          return delivery;
        }
        if (overdue.aborted) return null;
        await this.#somethingNew(overdue);
      }
      return null;
    } finally {
      clearTimeout(timer);
    }
  }

  /** Models read it, and programs print what they find. */
  async report(caller: Caller, given: MessageFromProgram): Promise<BridgeMessage> {
    const { messages, projects, hideSecrets, onChange, onProject } = this.#parts;
    const shown = await hideSecrets(given);
    const { id, platform, label, projectPath } = this.#programOf(caller);
    messages.confirm(caller.connection);
    // The studio would take the half-done work of another program, and the turn with it.
    const isOthersTurn = deliveries.has(given.type) && !messages.isWorkedOn((programId) => programId === id) && messages.isWorkedOn((programId, task) => {
      const isThere = this.#parts.listPrograms().some((program) => program.id === programId && program.isConnected);
      return isThere && projects.isSame(task.projectPath ?? "", projectPath);
    });
    const message = messages.report({
      ...shown, ...(isOthersTurn && { type: "chat" }), sender: platform, senderLabel: label, projectPath: projectPath || undefined,
    }, { programId: id, connection: caller.connection });
    onChange();
    if (message.type === "project_brief" && projectPath) onProject({ projectPath, label });
    return message;
  }

  /** The tasks that the studio has taken back from the program, each once. With `reported`, the program has just spoken of them. */
  tellStopped(caller: Caller, reported?: BridgeMessage): BridgeMessage[] {
    const { messages, onChange } = this.#parts;
    const stopped = messages.stoppedTasks(caller);
    if (stopped.length === 0) return [];
    const { platform, label, projectPath } = this.#programOf(caller);
    // Until now it may have written in the project: the studio looks whether it did.
    for (const { id, title } of reported?.code === stoppedTaskCode ? [] : stopped) {
      messages.report({
        type: "chat", code: stoppedTaskCode, title, inReplyToId: id, sender: platform, senderLabel: label, projectPath: projectPath || undefined,
      }, { programId: caller.programId, connection: caller.connection });
    }
    messages.noteStopKnown(stopped.map(({ id }) => id));
    onChange();
    return stopped;
  }

  setFolder(caller: Caller, folder: string): void {
    caller.folder = folder;
    if (this.#parts.programs.find(caller.programId)?.projectPath === folder) return;
    this.#parts.programs.setProject(caller.programId, folder);
    this.#parts.onProject(this.#programOf(caller));
  }

  /** The project that the owner is at, or one that the program has a task for. Null for any other folder, whatever it says to have open. */
  async readProject(caller: Caller): Promise<object | null> {
    const { projects, hideSecrets, readWorkbench } = this.#parts;
    const project = await projects.inspect(this.#programOf(caller).projectPath);
    if (!project || !this.#isShownTo(caller, project.projectPath)) return null;
    const seen = readWorkbench((folder) => projects.isSame(folder, project.projectPath));
    const workbench = mapTexts(await hideSecrets(seen), (text) => (text.startsWith("data:") ? "" : text.slice(0, longestNote)));
    return { ...project, workbench };
  }

  /** Whether a program that has one folder open may work in another one from now on. */
  async mayTurnTo(caller: Caller, folder: string): Promise<boolean> {
    const { projects } = this.#parts;
    return projects.isSame(caller.folder, folder) || this.#isShownTo(caller, (await projects.inspect(folder))?.projectPath ?? folder);
  }

  #isShownTo({ programId }: Caller, project: string): boolean {
    const { messages, projects, listOpenFolders } = this.#parts;
    const isProject = (folder = "") => projects.isSame(folder, project);
    return [projects.activeFolder(), ...listOpenFolders()].some(isProject) || messages.wasGiven(programId, ({ projectPath }) => isProject(projectPath));
  }

  /** The program, with what this connection of it has open. */
  #programOf({ programId, folder }: Caller): BridgeProgram {
    const program = this.#parts.programs.find(programId);
    if (!program) throw new Error("The studio's owner has taken this program off the bridge.");
    return { ...program, projectPath: folder || program.projectPath };
  }

  #take(caller: Caller): Delivery | null {
    const program = this.#programOf(caller);
    // A new program doesn't begin with what was found before anybody could mend it.
    const before = this.#parts.programs.lastMessageBefore(program.id);
    return this.#parts.messages.take({ ...caller, mayGet: (message, number) => number > before && this.#isFor(program, message) });
  }

  #isFor(program: BridgeProgram, { targetPlatform, projectPath, inReplyToId }: BridgeMessage): boolean {
    const { messages, programs, projects } = this.#parts;
    if (targetPlatform && targetPlatform !== program.platform) return false;
    const asker = inReplyToId ? messages.find(inReplyToId)?.programId : null;
    const askedBy = asker ? programs.find(asker) : undefined;
    if (askedBy && askedBy.platform !== studioPlatform) return askedBy.id === program.id;
    return !projectPath || !program.projectPath || projects.isSame(projectPath, program.projectPath);
  }

  #somethingNew(overdue: AbortSignal): Promise<void> {
    return new Promise((resolve) => {
      const look = () => {
        this.#waiting.delete(look);
        overdue.removeEventListener("abort", look);
        resolve();
      };
      this.#waiting.add(look);
      overdue.addEventListener("abort", look, { once: true });
    });
  }
}
