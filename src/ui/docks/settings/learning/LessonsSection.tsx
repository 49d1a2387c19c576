/*
 * Shows on request what was learned on this computer, and forgets it after a question. `entries`
 * holds both the list and whether it is open: null is closed, an empty array is open with no
 * lessons in it. Each opening loads the lessons anew, and forgetting puts in their place the ones
 * that are still there.
 */
import { useState } from "react";
import { shownAddress } from "#common/net/shown-address.ts";
import { someNames } from "#common/text/some-names.ts";
import { listStoredPlaybooks } from "#knowledge/playbooks/playbook-store.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { ConfirmDialog } from "../../../kit/overlays/ConfirmDialog.tsx";
import { SettingsSection } from "../SettingsSection.tsx";
import { forgetAllLearned, loadLocalLessons, type LocalLessonEntry } from "./local-lessons.ts";

const mostNamed = 12;

/** What the studio has learned on this computer, and the way to make it forget. */
export function LessonsSection() {
  const [entries, setEntries] = useState<readonly LocalLessonEntry[] | null>(null);
  // Whether the question before forgetting is open; it has nothing to do with loading.
  const [isAsking, setIsAsking] = useState(false);

  // Read from the store at each render and not kept in state. `forgetAllLearned` clears the
  // websites before it gives its list, so the render that this list causes also drops the names.
  // The `Set` names a site once, even with playbooks for two of its paths.
  const knownSites = entries ? [...new Set(listStoredPlaybooks().map(({ domain }) => shownAddress(domain)))] : [];

  async function toggle() {
    // Closing needs no load and throws the list away, so lessons learned in between appear at the
    // next opening.
    setEntries(entries ? null : await loadLocalLessons());
  }

  return (
    <SettingsSection
      title="Lessons"
      hint={`How ${BrandConfig.assistantName} mended a script or found its way through a website is kept on this computer for the next time.`}
    >
      <div className="flex flex-wrap gap-2">
        <Button aria-expanded={entries !== null} onClick={() => void toggle()}>{entries ? "Hide lessons" : "Show lessons"}</Button>
        {entries && <Button kind="danger" onClick={() => setIsAsking(true)}>Forget all</Button>}
      </div>
      {entries && knownSites.length > 0 && <p><span className="text-soft">Knows its way through</span> {someNames(knownSites, mostNamed)}</p>}
      {entries?.length === 0 && <p className="text-soft">Nothing has been learned from scripts yet.</p>}
      {entries && entries.length > 0 && (
        <ul aria-label="Lessons" className="flex flex-col">
          {entries.map(({ docId, title, snippet }) => (
            <li key={docId} className="border-b border-line py-2 wrap-anywhere last:border-0">
              <h3 className="font-medium">{title}</h3>
              <p className="whitespace-pre-wrap text-soft">{snippet}</p>
            </li>
          ))}
        </ul>
      )}
      <ConfirmDialog
        isOpen={isAsking}
        title="Forget what was learned?"
        text="All lessons go, and with them your rules for websites and the learned ways through them. That can't be undone."
        confirmLabel="Forget all"
        isDangerous
        onConfirm={() => void forgetAllLearned().then(setEntries)}
        onClose={() => setIsAsking(false)}
      />
    </SettingsSection>
  );
}
