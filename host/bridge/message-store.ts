import type { Database } from "node-sqlite3-wasm";
import { createId } from "#common/ids.ts";
import type { BridgeMessage, NewBridgeMessage } from "#common/operations/bridge-operations.ts";
import { inTransaction } from "../data/database.ts";

const mostKept = 200;
/** Characters in all. The whole list goes to each window that opens. */
const longestList = 3_000_000;
/** A program that dies of a task each time doesn't get it for ever. */
const mostAttempts = 3;
/** What nobody fetched for so long has been settled in another way. */
const longestDueMs = 24 * 60 * 60_000;
/** A program repeats a report when the answer to it was lost. */
const repeatMs = 10 * 60_000;

const awaitingAnswer = new Set(["task_directive", "ask_zerudoravoz", "bug_report", "deploy_to_live"]);
const answers = new Set(["fix_ready", "live_deploy_ready", "zerudoravoz_reply"]);

/** Who fetches messages: one program over one connection. */
export interface Receiver {
  programId: string;
  connection: string;
  /** Whether the message is for this program at all. */
  mayGet(message: BridgeMessage): boolean;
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
  givenTo?: string | undefined;
  givenIn?: string;
  givenAt?: number;
  timesGiven?: number;
}

interface Entry {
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
    const rows = database.all("SELECT message, standing FROM bridge_messages ORDER BY number") as { message: string; standing: string }[];
    this.#entries = rows.map(({ message, standing }) => {
      return { message: JSON.parse(message) as BridgeMessage, standing: JSON.parse(standing) as Standing, length: message.length };
    });
    this.#change = Math.max(0, ...this.#entries.map(({ standing }) => standing.change));
  }

  /** The number of the newest change. */
  get change(): number {
    return this.#change;
  }

  /** Newest first. With a number only those that are new or have changed since. */
  list(since = 0): BridgeMessage[] {
    // A number that hasn't been reached belongs to data that were lost.
    const known = since > this.#change ? 0 : since;
    return this.#entries.filter(({ standing }) => standing.change > known).map(({ message }) => message).reverse();
  }

  find(id: string): { message: BridgeMessage; programId: string | undefined } | undefined {
    const entry = this.#entries.find(({ message }) => message.id === id);
    return entry && { message: entry.message, programId: entry.standing.programId };
  }

  /** A known id changes that message. */
  post(given: NewBridgeMessage): BridgeMessage {
    const known = this.#entries.find(({ message }) => message.id === given.id);
    const message = { ...usualMessage(), ...known?.message, ...withoutGaps(given) };
    const isOpen = message.status !== "verified";
    if (known) this.#save(known, { ...known.standing, isDue: known.standing.isDue === true && isOpen, change: this.#change + 1 }, message);
    else this.#add(message, { isDue: isFromStudio(message) && isOpen });
    return message;
  }

  /** What a program tells. The same again is a repeat of a report whose receipt it never got. */
  report(given: NewBridgeMessage & { type: string }, { programId, connection }: Pick<Receiver, "programId" | "connection">): BridgeMessage {
    const repeated = this.#lastReport(programId, given);
    if (repeated) return repeated;
    const ofProgram = this.#entries.filter(({ standing }) => standing.isDue && standing.givenTo === programId);
    // Another window of the program may be at another task.
    const own = ofProgram.filter(({ standing }) => standing.givenIn === connection);
    const due = own.length > 0 ? own : ofProgram;
    const isAnswer = answers.has(given.type);
    const task = given.inReplyToId ?? (isAnswer && due.length === 1 ? due[0]?.message.id : undefined);
    const message: BridgeMessage = { ...usualMessage(), ...withoutGaps(given), ...(task && { inReplyToId: task }) };
    const answered = isAnswer ? (task ? ofProgram.filter((entry) => entry.message.id === task) : due) : [];
    inTransaction(this.#database, () => {
      this.#add(message, { programId });
      for (const entry of answered) this.#save(entry, { ...entry.standing, isDue: false });
    });
    return message;
  }

  /** The oldest message that is due for this program. */
  take({ programId, connection, mayGet, isOpen }: Receiver): Delivery | null {
    const entry = this.#entries.find(({ message, standing }) => {
      const { isDue, givenTo, givenIn = "", timesGiven = 0 } = standing;
      const isLost = givenTo === programId && givenIn !== connection && !isOpen(givenIn) && timesGiven < mostAttempts;
      return isDue && (givenTo === undefined || isLost) && Date.now() - message.timestamp <= longestDueMs && mayGet(message);
    });
    if (!entry) return null;
    const { givenTo, timesGiven = 0 } = entry.standing;
    this.#save(entry, { ...entry.standing, givenTo: programId, givenIn: connection, givenAt: Date.now(), timesGiven: timesGiven + 1 });
    return { message: entry.message, isRepeated: givenTo !== undefined };
  }

  /** It never arrived. */
  putBack(id: string): void {
    const entry = this.#entries.find(({ message }) => message.id === id);
    if (entry?.standing.isDue) this.#save(entry, { ...entry.standing, givenTo: undefined, timesGiven: 0 });
  }

  /** The connection has asked for more, so it has got all before. What wants no answer is done with that. */
  confirm(connection: string): void {
    for (const entry of this.#entries) {
      const { isDue, givenTo, givenIn } = entry.standing;
      const isDone = isDue && givenTo && givenIn === connection && !awaitingAnswer.has(entry.message.type);
      if (isDone) this.#save(entry, { ...entry.standing, isDue: false });
    }
  }

  /** The program is gone: others may take what it had. */
  release(programId: string): void {
    for (const { message, standing } of this.#entries) if (standing.givenTo === programId) this.putBack(message.id);
  }

  /** Closes the reports that wait for a test. Answers how many there were. */
  archiveFixes(): number {
    const pending = this.list().filter(({ type, status }) => {
      return status === "fixed_pending_retest" || (/^(?:fix_ready|live_deploy_ready)$/.test(type) && status !== "verified");
    });
    inTransaction(this.#database, () => pending.forEach(({ id }) => this.post({ id, status: "verified" })));
    return pending.length;
  }

  #add(message: BridgeMessage, more: Partial<Standing>): void {
    const standing = { ...more, change: this.#change + 1 };
    const text = JSON.stringify(message);
    this.#database.run("INSERT INTO bridge_messages (id, message, standing) VALUES (?, ?, ?)", [message.id, text, JSON.stringify(standing)]);
    this.#change = standing.change;
    this.#entries.push({ message, standing, length: text.length });
    let length = this.#entries.reduce((sum, entry) => sum + entry.length, 0);
    while (this.#entries.length > mostKept || (length > longestList && this.#entries.length > 1)) {
      // What a program still has to get stays before anything else.
      const settled = this.#entries.findIndex((entry) => !entry.standing.isDue || Date.now() - entry.message.timestamp > longestDueMs);
      const [oldest] = this.#entries.splice(Math.max(0, settled), 1);
      length -= oldest?.length ?? 0;
      this.#database.run("DELETE FROM bridge_messages WHERE id = ?", [oldest?.message.id ?? ""]);
    }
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

  #lastReport(programId: string, given: NewBridgeMessage): BridgeMessage | undefined {
    const last = this.#entries.findLast(({ standing }) => standing.programId === programId)?.message;
    if (!last || Date.now() - last.timestamp > repeatMs) return undefined;
    const isSame = (Object.keys(given) as (keyof NewBridgeMessage)[]).every((name) => JSON.stringify(given[name]) === JSON.stringify(last[name]));
    const hasNewTask = this.#entries.some(({ standing }) => standing.givenTo === programId && (standing.givenAt ?? 0) >= last.timestamp);
    return isSame && !hasNewTask ? last : undefined;
  }
}

function usualMessage(): BridgeMessage {
  return {
    id: createId("br"), timestamp: Date.now(), sender: "daravor", type: "bug_report", title: "Bug Report", content: "", url: "",
    consoleErrors: [], status: "open",
  };
}

/** What is undefined says nothing, and takes nothing away. */
function withoutGaps<Fields extends object>(fields: Fields): { [Name in keyof Fields]: Exclude<Fields[Name], undefined> } {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as never;
}
