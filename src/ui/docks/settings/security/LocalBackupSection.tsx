/*
 * Saves the owner's chats, bots and settings as one JSON file and brings them back from such a
 * file. An opened file is read and compared with what is here, which sorts its content into three
 * parts. nextQuestion goes through these in a fixed order and skips the empty ones, and askAbout
 * words one dialog for each. A confirmed part goes to take, which brings back that part alone. The
 * question in the state carries the comparison and the backup along, so the file is read and
 * compared once.
 */
import { useState, type ComponentProps } from "react";
import { bringBack, compareBackup, countRecords, makeLocalBackup, readLocalBackup, type ComparedBackup, type LocalBackup } from "#agent/backup/local-backup.ts";
import { localDay } from "#common/text/local-day.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { someNames } from "#common/text/some-names.ts";
import { defaultSettings } from "#settings/default-settings.ts";
import { firstAnswers, settingsWith } from "../../../chat/onboarding/onboarding-answers.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { FileButton } from "../../../kit/controls/FileButton.tsx";
import { downloadText } from "../../../kit/download-text.ts";
import { ConfirmDialog } from "../../../kit/overlays/ConfirmDialog.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { SettingsSection } from "../SettingsSection.tsx";

/**
 * The other two parts go to the same helpers, so their shapes must stay assignable to this one.
 */
type Part = ComparedBackup["missing"];
/** Each is a question of its own. */
const parts = ["missing", "deleted", "other"] as const;
interface Question extends ComparedBackup {
  backup: LocalBackup;
  asksAbout: (typeof parts)[number];
}

/**
 * The limit for the names listed of one kind. The count before them still tells the full number.
 */
const mostNamed = 8;
/**
 * British English writes "A, B and C", without a comma before the "and".
 */
const names = new Intl.ListFormat("en-GB");

/** One file with the owner's chats, all that he has made of his bots, and how he has set up the studio. */
export function LocalBackupSection() {
  const [question, setQuestion] = useState<Question | null>(null);
  const [status, setStatus] = useState("");

  async function exportLocalBackup() {
    const backup = await makeLocalBackup();
    downloadText(`daravor-local-backup-${localDay()}.json`, JSON.stringify(backup, null, 2), "application/json");
    showToast("📦 Exported local bot memory & workspace backup (.json).");
  }

  async function openFile(file: File | undefined) {
    const backup = file && readLocalBackup(await file.text());
    // No chosen file and a file from which readLocalBackup gets nothing end in the same message.
    if (!backup) return setStatus("❌ This file holds no chats, bots and settings.");
    const compared = await compareBackup(backup, settingsWith(firstAnswers(defaultSettings), defaultSettings));
    // Without asksAbout the search begins at the first part. Null means that all three are empty.
    const first = nextQuestion({ ...compared, backup });
    setStatus(first ? "" : "✅ All that the file holds is here already.");
    setQuestion(first);
  }

  async function take(asked: Question) {
    const part = asked[asked.asksAbout];
    await bringBack(part, asked.backup);
    setStatus(`✅ ${describe(part)} came back.`);
    // After "missing" the next question comes only once the part is back; if bringBack fails, this
    // line isn't reached. For "deleted" the dialog's onClose goes on instead, and "other" is the
    // last one.
    if (asked.asksAbout === "missing") setQuestion(nextQuestion(asked));
  }

  // Takes a promise that has already begun and turns its failure into a status, so the callers
  // need no catch of their own.
  const run = (step: Promise<void>) => step.catch((error: unknown) => setStatus(`❌ It wasn't finished: ${reasonOf(error)}`));
  return (
    <SettingsSection
      title="Chats, bots and settings"
      hint="Your backup, also for a new computer: your chats, your bots with their notes and records, your plans, what you have had remembered, and your settings, in one file. Passwords and keys come with the recovery kit. Large pictures from the chats and your projects' files aren't in it: on a new computer, each project begins with an empty folder."
    >
      <div className="flex flex-wrap gap-2">
        <Button onClick={() => run(exportLocalBackup())}>Save chats, bots and settings</Button>
        <FileButton accept=".json" onFiles={([file]) => void run(openFile(file))}>Open a saved file</FileButton>
      </div>
      {status && <output className="wrap-anywhere">{status}</output>}
      {question && (
        <ConfirmDialog
          key={question.asksAbout}
          isOpen
          {...askAbout(question)}
          onConfirm={() => void run(take(question))}
          // Whatever he answers there, the rest is still to be asked about.
          onClose={() => setQuestion(question.asksAbout === "deleted" ? nextQuestion(question) : null)}
        />
      )}
    </SettingsSection>
  );
}

function nextQuestion({ asksAbout, ...file }: Omit<Question, "asksAbout"> & Partial<Question>): Question | null {
  // After "missing" the slice starts at 1 and leaves "deleted" and "other"; if "deleted" is empty,
  // "other" is next. After "other" it starts at 3, nothing is left, and the result is null.
  const next = parts.slice(asksAbout ? parts.indexOf(asksAbout) + 1 : 0).find((part) => !isEmpty(file[part]));
  return next ? { ...file, asksAbout: next } : null;
}

/**
 * Only "other" overwrites what is here, so it alone is marked as dangerous.
 */
function askAbout({ asksAbout, backup, ...compared }: Question): Pick<ComponentProps<typeof ConfirmDialog>, "title" | "text" | "confirmLabel" | "isDangerous"> {
  const part = compared[asksAbout];
  const what = describe(part);
  const savedAt = new Date(backup.exportedAt).toLocaleString("en");
  switch (asksAbout) {
    case "missing":
      return { title: "Bring these back?", text: `${what}, as they were on ${savedAt}.${tellRights(part)} Nothing that is here is replaced.`, confirmLabel: "Bring back" };
    case "deleted":
      return { title: "Bring back what you have deleted?", text: `The file from ${savedAt} still has ${what}, which you have deleted here.`, confirmLabel: "Bring back" };
    case "other":
      return { title: "Replace what is here?", text: `The file holds another state of ${what} than there is here. What is here would be gone.${tellRights(part)}`, confirmLabel: "Replace", isDangerous: true };
  }
}

function isEmpty(part: Part): boolean {
  // Settings are an object, so their keys are counted. Records have no list of their own in the
  // part and are counted by countRecords.
  return [part.projects, part.chats, part.bots, part.plans, part.memories, Object.keys(part.settings)].every(({ length }) => length === 0) && countRecords(part) === 0;
}

/** "2 bots (Ann and Tea Clerk), 12 records and 1 setting (owner name)" */
function describe(part: Part): string {
  // Singular, plural, count and, where there are any, the names. A kind added here belongs in
  // isEmpty too, or a part that holds nothing else would never be asked about.
  const kinds: [string, string, number, (readonly string[])?][] = [
    ["project", "projects", part.projects.length, part.projects.map(({ name }) => name)],
    ["chat", "chats", part.chats.length, part.chats.map(({ title }) => title)],
    ["bot", "bots", part.bots.length, part.bots.map(({ name }) => name)],
    ["record", "records", countRecords(part)],
    ["plan", "plans", part.plans.length, part.plans.map(({ title }) => title)],
    ["remembered fact", "remembered facts", part.memories.length, part.memories.map(({ title }) => title)],
    ["setting", "settings", Object.keys(part.settings).length, Object.keys(part.settings).map(inWords)],
  ];
  // Kinds with a count of 0 drop out. 1 takes the singular, 1200 becomes "1,200 records", and a
  // kind without names gets no brackets.
  return names.format(kinds.filter(([, , count]) => count > 0).map(([one, several, count, called = []]) =>
    `${count.toLocaleString("en")} ${count === 1 ? one : several}${called.length > 0 ? ` (${someNames(called, mostNamed)})` : ""}`));
}

/** "speechVerbosity" is the speech verbosity. */
function inWords(field: string): string {
  // A run of capitals stays as it is, up to the one that begins the next word: "openAIKey" becomes
  // "open AI key". A single capital becomes small.
  return field.replace(/[A-Z]+(?![a-z])|[A-Z]/g, (capital) => ` ${capital.length > 1 ? capital : capital.toLowerCase()}`);
}

function tellRights({ bots }: Part): string {
  // Names the bots that aren't official and may execute on the system, so the owner knows it
  // before he agrees. The sentence begins with a space because it is appended to another, and is
  // empty when there is no such bot.
  const allowed = bots.filter(({ isOfficial, allowSystemExecution }) => !isOfficial && allowSystemExecution).map(({ name }) => name);
  return allowed.length > 0 ? ` ${names.format(allowed)} may run programs and sign in by themselves.` : "";
}
