/*
 * Joins the stores, the project finder, the desk and the server around one database, and keeps
 * subscribers informed of what changes in them. A change goes to a store or to the desk first, and
 * then a short timer gathers what follows into one update. That update holds the messages changed
 * since the last one, the whole program list, and the active project if it was synced again. A new
 * caller reads everything through state() and hears later changes through subscribe(). After
 * close() no further update is scheduled.
 */
import { basename } from "node:path";
import type { Database } from "node-sqlite3-wasm";
import type { BridgeMessage, BridgeProgram, BridgeUpdate, NewBridgeMessage, SyncedProjectInfo } from "#common/operations/bridge-operations.ts";
import type { AuditEvent } from "#common/operations/recovery-operations.ts";
import { resolveCompanyWorkspaceIdentity } from "#common/projects/company-identity.ts";
import type { ProjectRegistry } from "../projects/project-registry.ts";
import { MessageStore } from "./message-store.ts";
import { studioPlatform } from "./studio-door.ts";
import { ProgramDesk } from "./programs/program-desk.ts";
import { ProgramServer } from "./programs/program-server.ts";
import { ProgramStore } from "./programs/program-store.ts";
import { ProjectFinder, type FindRoutes, type HideSecrets } from "./projects/project-finder.ts";

/** Changes that come close together are told at once. */
const gatheringMs = 20;
const longestPlan = 24_000;

interface Surroundings {
  hideSecrets: HideSecrets;
  findRoutes: FindRoutes;
  /** What the owner looks at in the code workbench, of the projects that are meant. */
  readWorkbench(isMeant: (folder: string) => boolean): Readonly<Record<string, unknown>>;
  /** Each window of the studio may work for another project. */
  listOpenFolders?: () => readonly string[];
  /** Hears whom the owner lets in, and whom he turns away. */
  note?: (event: AuditEvent) => void;
}

/** The meeting place of studio and coding programs. */
export class Bridge {
  readonly messages: MessageStore;
  readonly programs: ProgramStore;
  readonly projects: ProjectFinder;
  readonly desk: ProgramDesk;
  readonly server: ProgramServer;
  readonly #note: (event: AuditEvent) => void;
  readonly #listeners = new Set<(update: BridgeUpdate) => void>();
  #told: number;
  #isClosed = false;
  #telling: NodeJS.Timeout | undefined;
  /**
   * Set only by syncProject, which builds a new object each time. Comparing it by identity with
   * #toldProject therefore sends the project again after every sync, even when its contents are
   * equal.
   */
  #project: SyncedProjectInfo | undefined;
  #toldProject: SyncedProjectInfo | undefined;

  constructor(database: Database, registry: ProjectRegistry, { hideSecrets, findRoutes, readWorkbench, listOpenFolders = () => [], note = () => {} }: Surroundings) {
    this.#note = note;
    this.messages = new MessageStore(database);
    this.programs = new ProgramStore(database, () => this.#tellSoon());
    this.projects = new ProjectFinder(registry, { hideSecrets, findRoutes });
    this.desk = new ProgramDesk({
      messages: this.messages, programs: this.programs, projects: this.projects, hideSecrets, readWorkbench, listOpenFolders,
      // Needs this.server, which is created after the desk, so the desk may call this only once
      // the constructor is through.
      listPrograms: () => this.listPrograms(),
      onChange: () => this.#tellSoon(),
      onProject: (program) => void this.syncProject(program).catch(() => {}),
    });
    this.server = new ProgramServer(this.desk, this.programs);
    // Messages already in the database count as told, so the first update carries only what
    // changes from here on.
    this.#told = this.messages.change;
  }

  /** Gives back what ends it. */
  subscribe(listener: (update: BridgeUpdate) => void): () => void {
    this.#listeners.add(listener);
    return () => void this.#listeners.delete(listener);
  }

  post(message: NewBridgeMessage): BridgeMessage[] {
    const posted = this.desk.post(message);
    // The posted message leads even when it changed an older one that stands further down the
    // list, and the filter keeps it from appearing twice.
    return [posted, ...this.messages.list().filter(({ id }) => id !== posted.id)];
  }

  state(): BridgeUpdate {
    const program = this.programAtWork();
    // The sync ends after this call has returned, so the first answer lacks activeProject and
    // listeners get it with a later update.
    if (!this.#project && program) void this.syncProject(program).catch(() => {});
    return { messages: this.messages.list(), programs: this.listPrograms(), ...(this.#project && { activeProject: this.#project }) };
  }

  /** Of a program with several windows, the one at the owner's active project counts. */
  listPrograms(): BridgeProgram[] {
    const active = this.projects.activeFolder();
    return this.programs.list().map((program) => {
      const openFolders = this.server.openFolders(program.id);
      const folder = openFolders.find((open) => this.projects.isSame(open, active));
      return { ...program, projectPath: folder ?? program.projectPath, openFolders };
    });
  }

  /** The program that was here last, of those that have told what they have open, or that have this folder open. */
  programAtWork(folder = ""): BridgeProgram | undefined {
    // Programs without a matching folder drop out here. With a folder given, the match replaces
    // projectPath, so callers see the window that was asked for.
    const known = this.listPrograms().flatMap((program) => {
      const { projectPath, openFolders = [] } = program;
      const open = folder ? [projectPath, ...openFolders].find((some) => this.projects.isSame(some, folder)) : projectPath;
      return open ? [{ ...program, projectPath: open }] : [];
    });
    // Connection outweighs time: a connected program last seen at 300 comes before a disconnected
    // one seen at 500. Between two connected ones the later wins, and an empty list gives
    // undefined.
    return known.toSorted((one, other) => Number(other.isConnected) - Number(one.isConnected) || other.lastSeenAt - one.lastSeenAt)[0];
  }

  /** A project by its files, and by what a program has told of it. Null for a folder that isn't the owner's project. */
  async inspectProject(path: string): Promise<SyncedProjectInfo | null> {
    const found = await this.projects.inspect(path);
    return found && this.#withBrief(found);
  }

  /** What the program has open. */
  async syncProject({ projectPath, label }: Pick<BridgeProgram, "projectPath" | "label">): Promise<SyncedProjectInfo> {
    const found = await this.inspectProject(projectPath);
    const unknown = { projectName: basename(projectPath), projectPath, syncedAt: Date.now(), routes: [], keyFiles: [] };
    // The label comes last so that it replaces the sender of a brief. A folder that inspection
    // answers with null still gets a bare entry, to which a brief can add.
    this.#project = { ...(found ?? this.#withBrief(unknown)), syncedFrom: label };
    this.#tellSoon();
    return this.#project;
  }

  /**
   * Folders inside move along: from /a/b to /x, /a/b/c becomes /x/c, while /a/bc stays.
   */
  moveProject(from: string, to: string): void {
    this.messages.moveProject(from, to);
    this.desk.wake();
    this.#tellSoon();
  }

  /**
   * Leaving out ids closes all pending reports, but an empty list closes none.
   */
  archiveFixes(ids?: readonly string[]): number {
    const count = this.messages.archiveFixes(ids);
    this.#tellSoon();
    return count;
  }

  addProgram(platform: string, label: string, id?: string): { program: BridgeProgram; token: string } {
    const added = this.programs.add(platform, label, id);
    this.#tell("let_in", added.program);
    this.#tellSoon();
    return added;
  }

  renameProgram(id: string, label: string): void {
    this.programs.rename(id, label);
  }

  async removeProgram(id: string): Promise<void> {
    // Looked up before removal, because the audit event needs its platform and label. An unknown
    // id makes no event.
    const program = this.programs.find(id);
    this.programs.remove(id);
    if (program) this.#tell("turn_away", program);
    // Only messages still due become open again. They keep their delivery count, so the next
    // program gets them marked as repeated.
    this.messages.release(id);
    await this.server.disconnect(id);
    this.desk.wake();
    this.#tellSoon();
  }

  async close(): Promise<void> {
    // Set first, so that a change reported while the parts shut down starts no new timer.
    this.#isClosed = true;
    clearTimeout(this.#telling);
    this.programs.close();
    await this.server.close();
  }

  #withBrief(project: SyncedProjectInfo): SyncedProjectInfo {
    // The list runs newest first, so the latest brief for the folder counts.
    const brief = this.messages.list().find(({ type, projectPath = "" }) => type === "project_brief" && this.projects.isSame(projectPath, project.projectPath));
    if (!brief) return project;
    return {
      ...project,
      syncedFrom: brief.senderLabel,
      targetUrl: brief.url || project.targetUrl,
      zerudoravozPlanExcerpt: brief.content.slice(0, longestPlan),
      routes: [...new Set([...project.routes, ...(brief.targetRoutes ?? [])])],
    };
  }

  #tell(action: string, { platform, label }: BridgeProgram): void {
    const { companyEntityId } = resolveCompanyWorkspaceIdentity({});
    const category = platform === studioPlatform ? "device" : "coding_program";
    this.#note({ companyEntityId, category, action, target: label, outcome: "done", actor: "owner" });
  }

  #tellSoon(): void {
    if (this.#isClosed) return;
    // A running timer is kept, not restarted: changes at 0 and 15 ms both go out at about 20 ms,
    // and steady changes can't postpone the update.
    this.#telling ??= setTimeout(() => {
      this.#telling = undefined;
      const update = {
        messages: this.messages.change > this.#told ? this.messages.list(this.#told) : [],
        programs: this.listPrograms(),
        ...(this.#project && this.#project !== this.#toldProject && { activeProject: this.#project }),
      };
      // Moved on before the listeners run, so a change made by one of them counts as new for the
      // next update.
      [this.#told, this.#toldProject] = [this.messages.change, this.#project];
      for (const listener of this.#listeners) listener(update);
    }, gatheringMs);
  }
}
