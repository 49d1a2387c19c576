import { useState } from "react";
import { bringBack, compareBackup, countRecords, makeLocalBackup, readLocalBackup, type ComparedBackup, type LocalBackup } from "#agent/backup/local-backup.ts";
import { localDay } from "#common/text/local-day.ts";
import { reasonOf } from "#common/text/reason-of.ts";
import { someNames } from "#common/text/some-names.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { FileButton } from "../../../kit/controls/FileButton.tsx";
import { downloadText } from "../../../kit/download-text.ts";
import { ConfirmDialog } from "../../../kit/overlays/ConfirmDialog.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { SettingsSection } from "../SettingsSection.tsx";

type Part = ComparedBackup["missing"];
interface Question extends ComparedBackup {
  backup: LocalBackup;
  /** What is missing here comes first. Whether the rest takes the place of what is here is a question of its own. */
  asksAbout: "missing" | "other";
}

const mostNamed = 8;
const names = new Intl.ListFormat("en-GB");

/** One file with all that the owner has made of his bots, and how he has set up the studio. */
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
    if (!backup) return setStatus("❌ This file holds no bots and settings.");
    const compared = await compareBackup(backup);
    const asksAbout = (["missing", "other"] as const).find((part) => !isEmpty(compared[part]));
    if (!asksAbout) return setStatus("✅ All that the file holds is here already.");
    setStatus("");
    setQuestion({ ...compared, backup, asksAbout });
  }

  async function take({ backup, asksAbout, ...compared }: Question) {
    await bringBack(compared[asksAbout], backup);
    setStatus(`✅ ${describe(compared[asksAbout])} came back.`);
    if (asksAbout === "missing" && !isEmpty(compared.other)) setQuestion({ ...compared, backup, asksAbout: "other" });
  }

  const run = (step: Promise<void>) => step.catch((error: unknown) => setStatus(`❌ It wasn't finished: ${reasonOf(error)}`));
  const part = question?.[question.asksAbout];
  return (
    <SettingsSection
      title="Bots and settings"
      hint="For a new computer: your bots with their notes and records, your plans, what you have had remembered, and your settings, in one file. Passwords and keys come with the recovery kit. Your chats and your projects' files aren't in it."
    >
      <div className="flex flex-wrap gap-2">
        <Button onClick={() => run(exportLocalBackup())}>Save bots and settings</Button>
        <FileButton accept=".json" onFiles={([file]) => void run(openFile(file))}>Open saved bots and settings</FileButton>
      </div>
      {status && <output className="wrap-anywhere">{status}</output>}
      {question && part && (
        <ConfirmDialog
          key={question.asksAbout}
          isOpen
          title={question.asksAbout === "missing" ? "Bring these back?" : "Replace what is here?"}
          text={question.asksAbout === "missing"
            ? `${describe(part)}, as they were on ${new Date(question.backup.exportedAt).toLocaleString("en")}.${tellRights(part)} Nothing that is here is replaced.`
            : `The file holds another state of ${describe(part)} than there is here. What is here would be gone.${tellRights(part)}`}
          confirmLabel={question.asksAbout === "missing" ? "Bring back" : "Replace"}
          isDangerous={question.asksAbout === "other"}
          onConfirm={() => void run(take(question))}
          onClose={() => setQuestion(null)}
        />
      )}
    </SettingsSection>
  );
}

function isEmpty(part: Part): boolean {
  return [part.bots, part.plans, part.memories, Object.keys(part.settings)].every(({ length }) => length === 0) && countRecords(part) === 0;
}

/** "2 bots (Ann and Tea Clerk), 12 records and 1 setting (owner name)" */
function describe(part: Part): string {
  const kinds: [string, string, number, (readonly string[])?][] = [
    ["bot", "bots", part.bots.length, part.bots.map(({ name }) => name)],
    ["record", "records", countRecords(part)],
    ["plan", "plans", part.plans.length, part.plans.map(({ title }) => title)],
    ["remembered fact", "remembered facts", part.memories.length, part.memories.map(({ title }) => title)],
    ["setting", "settings", Object.keys(part.settings).length, Object.keys(part.settings).map(inWords)],
  ];
  return names.format(kinds.filter(([, , count]) => count > 0).map(([one, several, count, called = []]) =>
    `${count.toLocaleString("en")} ${count === 1 ? one : several}${called.length > 0 ? ` (${someNames(called, mostNamed)})` : ""}`));
}

/** "speechVerbosity" is the speech verbosity. */
function inWords(field: string): string {
  return field.replace(/[A-Z]+(?![a-z])|[A-Z]/g, (capital) => ` ${capital.length > 1 ? capital : capital.toLowerCase()}`);
}

function tellRights({ bots }: Part): string {
  const allowed = bots.filter(({ isOfficial, allowSystemExecution }) => !isOfficial && allowSystemExecution).map(({ name }) => name);
  return allowed.length > 0 ? ` ${names.format(allowed)} may use programs and the browser.` : "";
}
