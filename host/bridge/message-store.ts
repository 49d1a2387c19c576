import { sep } from "node:path";
import type { Database } from "node-sqlite3-wasm";
import { createId } from "#common/ids.ts";
import { bridgeMessageSchema, ownersWords, stoppedTaskCode, untestedCode, type BridgeMessage, type NewBridgeMessage } from "#common/operations/bridge-operations.ts";
import { withoutUndefined } from "#common/without-undefined.ts";
import { inTransaction } from "../data/database.ts";
import { readJsonRecord } from "../data/read-json-record.ts";

const mostKept = 200;
/** Characters in all. The whole list goes to each window that opens. */
const longestList = 3_000_000;
/** A program that dies of a task each time doesn't get it for ever. */
const mostAttempts = 3;
/** What nobody fetched for so long has been settled in another way. What was written before a weekend is still wanted after it. */
const longestDueMs = 7 * 24 * 60 * 60_000;
/** A program repeats a report when the answer to it was lost. */
const repeatMs = 10 * 60_000;
/** The studio may begin a turn for each. */
const mostReportsPerMinute = 30;

const awaitingAnswer = new Set(["task_directive", "ask_zerudoravoz", "bug_report", "deploy_to_live", ownersWords]);
/** With these a program gets to write in the project. */
const works = new Set(["task_directive", "bug_report", "deploy_to_live", ownersWords]);
export const deliveries = new Set(["fix_ready", "live_deploy_ready"]);
const answers = new Set([...deliveries, "zerudoravoz_reply"]);
/** A delivery that names no task, and comes so long after a task was stopped, is about something else. */
const stoppedMs = 60 * 60_000;

/** Who fetches messages: one program over one connection. */
export interface Receiver {
  programId: string;
  connection: string;
  /** Whether the message is for this program at all. Later ones have higher numbers. */
  mayGet(message: BridgeMessage, number: number): boolean;
  /** What another connection of the program got is in work there, as long as that stands. */
  isOpen(connection: string): boolean;
}

export interface Delivery {
  message: BridgeMessage;
  /** It was given before, and nothing came back. */
  isRepeated: boolean;
}

/** How a message stands. */
interface Standing {
  /** Counts on with every change of any message: who knows all up to one gets only what came later. */
  change: number;
  /** The program that sent it. */
  programId?: string;
  /** A program has yet to get it, or to answer it. */
  isDue?: boolean;
  /** The program that has it. */
  givenTo?: string | undefined;
  givenIn?: string;
  givenAt?: number;
  timesGiven?: number;
  /** Since then the studio has taken the task back from the program that had it. */
  stoppedAt?: number | undefined;
  /** The program has heard of that. */
  knowsOfStop?: boolean;
}

interface Entry {
  number: number;
  message: BridgeMessage;
  standing: Standing;
  length: number;
}

export function isFromStudio({ sender }: Pick<BridgeMessage, "sender">): boolean {
  return sender === "daravor" || sender === "user";
}

/** What studio and programs have told each other, and which of it a program still has to get or to answer. */
export class MessageStore {
  readonly #database: Database;
  /** All that is kept, oldest first. */
  #entries: Entry[];
  #change: number;

  constructor(database: Database) {
    this.#database = database;
    this.#entries = this.#read();
    this.#change = Math.max(0, ...this.#entries.map(({ standing }) => standing.change));
  }

  #read(): Entry[] {
    return this.#database.all("SELECT number, message, standing FROM bridge_messages ORDER BY number").flatMap(readEntry);
  }

  /** All of it is stored, or nothing: who hears that it failed says it again, and that must not count as a repeat. */
  #store(work: () => void): void {
    try {
      inTransaction(this.#database, work);
    } catch (error) {
      this.#entries = this.#read();
      throw error;
    }
  }

  /** The number of the newest change. */
  get change(): number {
    return this.#change;
  }

  /** Newest first. With a number only those that are new or have changed since. */
  list(since = 0): BridgeMessage[] {
    // A number that hasn't been reached belongs to data that were lost.
    const known = since > this.#change ? 0 : since;
    return this.#entries.filter(({ standing }) => standing.change > known).map(withTaskState).reverse();
  }

  find(id: string): { message: BridgeMessage; programId: string | undefined } | undefined {
    const entry = this.#entries.find(({ message }) => message.id === id);
    return entry && { message: entry.message, programId: entry.standing.programId };
  }

  /** A known id changes that message. `programId` is for what comes from the studio of another computer. */
  post(given: NewBridgeMessage, programId?: string): BridgeMessage {
    let posted: BridgeMessage | undefined;
    this.#store(() => (posted = this.#post(given, programId)));
    return posted as BridgeMessage;
  }

  #post(given: NewBridgeMessage, programId?: string): BridgeMessage {
    const known = this.#entries.find(({ message }) => message.id === given.id);
    const message = { ...usualMessage(), ...known?.message, ...withoutUndefined(given) };
    const isOpen = message.status !== "verified";
    if (known) this.#save(known, { ...known.standing, isDue: known.standing.isDue === true && isOpen, change: this.#change + 1 }, message);
    else this.#add(message, { isDue: isFromStudio(message) && isOpen, ...(programId && { programId }) });
    return message;
  }

  /** What a program tells. The same again is a repeat of a report whose receipt it never got. */
  report(told: NewBridgeMessage & { type: string }, { programId, connection }: Pick<Receiver, "programId" | "connection">): BridgeMessage {
    // Some write more than the id there, or a name of their own.
    const inReplyToId = told.inReplyToId?.match(/[\w-]+/g)?.find((word) => this.find(word) ?? /^br_\d+_/.test(word));
    const given = withoutUndefined({ ...told, inReplyToId });
    const repeated = this.#lastReport(programId, given);
    if (repeated) return repeated;
    const reports = this.#entries.filter(({ message, standing }) => standing.programId === programId && isWithin(60_000, message.timestamp));
    if (reports.length >= mostReportsPerMinute) throw new Error("These are too many messages. Wait a minute, and say in one what matters.");
    const ofProgram = this.#entries.filter(({ standing }) => standing.isDue && standing.givenTo === programId);
    // Another window of the program may be at another task.
    const own = ofProgram.filter(({ standing }) => standing.givenIn === connection);
    const due = own.length > 0 ? own : ofProgram;
    const isAnswer = answers.has(given.type);
    if (deliveries.has(given.type) && this.#isStopped(given.inReplyToId, { programId, connection })) {
      // Nobody tests or commits it, but the owner reads of it.
      return this.report({ ...given, type: "chat", code: stoppedTaskCode, content: given.content || "It is done." }, { programId, connection });
    }
    const task = given.inReplyToId ?? (isAnswer && due.length === 1 ? due[0]?.message.id : undefined);
    const message: BridgeMessage = { ...usualMessage(), ...withoutUndefined(given), ...(task && { inReplyToId: task }) };
    const answered = isAnswer ? (task ? ofProgram.filter((entry) => entry.message.id === task) : due) : [];
    this.#store(() => {
      this.#add(message, { programId });
      for (const entry of answered) this.#move(entry, { isDue: false }, "verified");
    });
    return message;
  }

  /** The oldest message that is due for this program. */
  take({ programId, connection, mayGet, isOpen }: Receiver): Delivery | null {
    const entry = this.#entries.find(({ message, standing, number }) => {
      const { isDue, givenTo, givenIn = "", timesGiven = 0 } = standing;
      const isLost = givenTo === programId && givenIn !== connection && !isOpen(givenIn) && timesGiven < mostAttempts;
      return isDue && (givenTo === undefined || isLost) && isWanted(message) && mayGet(message, number);
    });
    if (!entry) return null;
    const { timesGiven = 0 } = entry.standing;
    this.#move(entry, { givenTo: programId, givenIn: connection, givenAt: this.#nextTime(), timesGiven: timesGiven + 1 }, "taken");
    return { message: entry.message, isRepeated: timesGiven > 0 };
  }

  /** It may never have arrived. */
  putBack(id: string): void {
    const entry = this.#entries.find(({ message }) => message.id === id);
    if (entry?.standing.isDue) this.#move(entry, { givenTo: undefined }, "open");
  }

  /** The connection has asked for more, so it has got all before. What wants no answer is done with that. */
  confirm(connection: string): void {
    for (const entry of this.#entries) {
      const { isDue, givenTo, givenIn } = entry.standing;
      const isDone = isDue && givenTo && givenIn === connection && !awaitingAnswer.has(entry.message.type);
      if (isDone) this.#save(entry, { ...entry.standing, isDue: false });
    }
  }

  /** Who asks for its next task is no longer at what the owner wrote to it: it may have answered him elsewhere. Says whether it was. */
  leaveOwnersWords(connection: string): boolean {
    const left = this.#entries.filter(({ message, standing }) => message.status === "taken" && standing.givenIn === connection);
    for (const entry of left) this.#move(entry, {}, "verified");
    return left.length > 0;
  }

  /** The program is gone: others may take what it had. */
  release(programId: string): void {
    for (const { message, standing } of this.#entries) if (standing.givenTo === programId) this.putBack(message.id);
  }

  /** The studio works on the project itself again: nobody begins these tasks any more, and who is at one has to hear of it. */
  stopWork(isMeant: (message: BridgeMessage, programId: string | undefined) => boolean): void {
    const stopped = this.#entries.filter(({ message, standing }) => standing.isDue && works.has(message.type) && isMeant(message, standing.programId));
    this.#store(() => {
      for (const entry of stopped) this.#move(entry, { isDue: false, stoppedAt: entry.standing.givenTo ? Date.now() : undefined }, "verified");
    });
  }

  /** The project's folder lies elsewhere now: what was said of it belongs to that, and a program there gets what waits. */
  moveProject(from: string, to: string): void {
    this.#store(() => {
      for (const entry of this.#entries) {
        const { projectPath = "" } = entry.message;
        if (!`${projectPath}${sep}`.startsWith(`${from}${sep}`)) continue;
        this.#save(entry, { ...entry.standing, change: this.#change + 1 }, { ...entry.message, projectPath: to + projectPath.slice(from.length) });
      }
    });
  }

  /** Whether a program has a task in work. */
  isWorkedOn(isMeant: (programId: string, task: BridgeMessage) => boolean): boolean {
    return this.#entries.some(({ message, standing: { isDue, givenTo } }) => isDue && givenTo && works.has(message.type) && isMeant(givenTo, message));
  }

  /** Whether a program has ever been given something of the kind. */
  wasGiven(programId: string, isMeant: (message: BridgeMessage) => boolean): boolean {
    return this.#entries.some(({ message, standing }) => standing.givenTo === programId && isMeant(message));
  }

  /** The tasks that this program still believes to have. */
  stoppedTasks({ programId, connection, isOpen }: Omit<Receiver, "mayGet">): BridgeMessage[] {
    return this.#entries.filter(({ standing: { stoppedAt, knowsOfStop, givenTo, givenIn = "" } }) => {
      return stoppedAt && !knowsOfStop && givenTo === programId && (givenIn === connection || !isOpen(givenIn));
    }).map(({ message }) => message);
  }

  noteStopKnown(ids: readonly string[]): void {
    for (const entry of this.#entries) if (ids.includes(entry.message.id)) this.#save(entry, { ...entry.standing, knowsOfStop: true });
  }

  /** Closes the reports that wait for a test, or those of them that are named. Answers how many there were. */
  archiveFixes(ids?: readonly string[]): number {
    const pending = this.list().filter(({ id, type, status }) => {
      if (ids?.includes(id) === false) return false;
      return status === "fixed_pending_retest" || (/^(?:fix_ready|live_deploy_ready)$/.test(type) && status !== "verified");
    });
    this.#store(() => pending.forEach(({ id }) => this.#post({ id, status: "verified", code: untestedCode })));
    return pending.length;
  }

  #add(message: BridgeMessage, more: Partial<Standing>): void {
    const standing = { ...more, change: this.#change + 1 };
    const text = JSON.stringify(message);
    // One that damage has made unreadable may still have the id.
    const { lastInsertRowid } = this.#database.run(
      "INSERT OR REPLACE INTO bridge_messages (id, message, standing) VALUES (?, ?, ?)", [message.id, text, JSON.stringify(standing)],
    );
    this.#change = standing.change;
    this.#entries.push({ number: Number(lastInsertRowid), message, standing, length: text.length });
    let length = this.#entries.reduce((sum, entry) => sum + entry.length, 0);
    while (this.#entries.length > mostKept || (length > longestList && this.#entries.length > 1)) {
      const [oldest] = this.#entries.splice(this.#findSpare(), 1);
      length -= oldest?.length ?? 0;
      this.#database.run("DELETE FROM bridge_messages WHERE id = ?", [oldest?.message.id ?? ""]);
    }
  }

  /** What a program still has to get stays before anything else, and one that says too much pushes out only its own words. */
  #findSpare(): number {
    const shares = new Map<string | undefined, number>();
    for (const { standing: { programId }, length } of this.#entries) {
      shares.set(programId, (shares.get(programId) ?? 0) + length / longestList + 1 / mostKept);
    }
    const [loudest, share = 0] = [...shares].filter(([programId]) => programId).toSorted(([, one], [, other]) => other - one)[0] ?? [];
    const isSettled = ({ message, standing }: Entry) => !standing.isDue || !isWanted(message);
    const ofLoudest = share > 0.5 ? this.#entries.findIndex((entry) => entry.standing.programId === loudest) : -1;
    return ofLoudest >= 0 ? ofLoudest : Math.max(0, this.#entries.findIndex(isSettled));
  }

  /** Of tasks and of what the owner has written himself, the windows show how it stands with the program. */
  #move(entry: Entry, change: Partial<Standing>, status: "open" | "taken" | "verified"): void {
    const { message, standing } = entry;
    const isShown = works.has(message.type);
    const moved = { ...standing, ...change, change: isShown ? this.#change + 1 : standing.change };
    this.#save(entry, moved, message.type === ownersWords ? { ...message, status } : message);
  }

  #save(entry: Entry, standing: Standing, message = entry.message): void {
    if (message !== entry.message) {
      const text = JSON.stringify(message);
      this.#database.run("UPDATE bridge_messages SET message = ? WHERE id = ?", [text, message.id]);
      entry.length = text.length;
    }
    this.#database.run("UPDATE bridge_messages SET standing = ? WHERE id = ?", [JSON.stringify(standing), message.id]);
    this.#change = Math.max(this.#change, standing.change);
    Object.assign(entry, { message, standing });
  }

  /** After all that was said and given, whatever the clock shows. */
  #nextTime(): number {
    return this.#entries.reduce((latest, { message, standing: { givenAt = 0 } }) => Math.max(latest, message.timestamp + 1, givenAt + 1), Date.now());
  }

  /** Whether the task was taken back that a delivery is about: where it names none, the last one. */
  #isStopped(task: string | undefined, { programId, connection }: Pick<Receiver, "programId" | "connection">): boolean {
    const given = this.#entries.filter(({ message, standing }) => standing.givenTo === programId && (task ? message.id === task : works.has(message.type)));
    const own = given.filter(({ standing }) => standing.givenIn === connection);
    const [last] = (own.length > 0 ? own : given).toSorted((one, other) => (other.standing.givenAt ?? 0) - (one.standing.givenAt ?? 0));
    const stoppedAt = last?.standing.stoppedAt;
    return stoppedAt !== undefined && (task !== undefined || isWithin(stoppedMs, stoppedAt));
  }

  #lastReport(programId: string, given: NewBridgeMessage): BridgeMessage | undefined {
    const last = this.#entries.findLast(({ standing }) => standing.programId === programId)?.message;
    if (!last || !isWithin(repeatMs, last.timestamp)) return undefined;
    const isSame = (Object.keys(given) as (keyof NewBridgeMessage)[]).every((name) => JSON.stringify(given[name]) === JSON.stringify(last[name]));
    const hasNewTask = this.#entries.some(({ standing }) => standing.givenTo === programId && (standing.givenAt ?? 0) >= last.timestamp);
    return isSame && !hasNewTask ? last : undefined;
  }
}

/** Nothing where damage has made it unreadable, so that it doesn't take the others along. */
function readEntry({ number, message: text, standing }: Record<string, unknown>): Entry[] {
  const { data: message } = bridgeMessageSchema.safeParse({ ...usualMessage(), ...readJsonRecord(text) });
  const { change, ...more } = readJsonRecord(standing) ?? {};
  return message && readJsonRecord(text) ? [{ number: Number(number), message, standing: { ...more, change: Number(change) || 1 }, length: String(text).length }] : [];
}

/** As long as a task waits, the project's owner sees it, and can take it back. */
function isWanted({ type, timestamp }: BridgeMessage): boolean {
  return type === "task_directive" || Date.now() - timestamp <= longestDueMs;
}

function withTaskState({ message, standing: { isDue, givenTo } }: Entry): BridgeMessage {
  if (!isDue || !works.has(message.type) || message.type === ownersWords) return message;
  return { ...message, taskState: givenTo ? "taken" : "waiting" };
}

/** Clocks are put back, too. */
function isWithin(ms: number, time: number): boolean {
  return Math.abs(Date.now() - time) <= ms;
}

function usualMessage(): BridgeMessage {
  return {
    id: createId("br"), timestamp: Date.now(), sender: "daravor", type: "bug_report", title: "Bug Report", content: "", url: "",
    consoleErrors: [], status: "open",
  };
}
