import { History } from "lucide-react";
import { useState } from "react";
import type { AtlasIndexSection } from "#common/operations/atlas-operations.ts";
import type { SectionRewindPreview } from "#common/operations/section-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { refreshAtlas } from "#workbench/atlas/app-atlas.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Checkbox } from "../../kit/fields/Checkbox.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import type { Notice, Notices } from "./atlas/Notice.tsx";

interface SurgicalRewindProps {
  cwd: string;
  sections: readonly AtlasIndexSection[];
  /** The id or slug of the section that the owner looks at. */
  chosenSection: string | null;
  notices: Notices;
  onRewound: () => void;
}

const changeWords = { restored: "put back", removed: "removed: it didn't exist then", recreated: "comes back" };

/** Takes the files of one section back to an earlier state; the others stay as they are. */
export function SurgicalRewind({ cwd, sections, chosenSection, notices: { isBusy, run }, onRewound }: SurgicalRewindProps) {
  const [chosen, setChosen] = useState(chosenSection);
  const [targetRef, setTargetRef] = useState("");
  const [preview, setPreview] = useState<SectionRewindPreview | null>(null);
  const [includeSharedFiles, setIncludeSharedFiles] = useState(false);
  const [confirmSharedFiles, setConfirmSharedFiles] = useState(false);
  const section = sections.find(({ id, slug }) => id === chosen || slug === chosen) ?? sections[0];
  if (!section) return <p className="p-3 text-soft">The app has no sections yet.</p>;

  const files = {
    cwd,
    sectionSlug: section.slug,
    sectionFiles: section.files,
    sharedSpineFiles: section.sharedSpineFiles,
    allOtherSectionFiles: sections.filter(({ id }) => id !== section.id).flatMap((other) => other.files),
  };

  async function show(): Promise<Notice | null> {
    const answer = await getShellBridge()?.atlasPreviewSurgicalRewind?.({ ...files, targetRef: targetRef.trim() || "HEAD~1" }).catch(asFailure);
    setPreview(answer?.ok ? answer : null);
    return answer && !answer.ok ? { tone: "failed", text: answer.error } : null;
  }

  async function rewind(): Promise<Notice | null> {
    if (!section || !preview) return null;
    const request = { ...files, sectionTitle: section.title, targetRef: preview.targetRef, includeSharedFiles, confirmSharedFiles, runTscGate: true };
    const answer = await getShellBridge()?.atlasExecuteSurgicalRewind?.(request).catch(asFailure);
    if (!answer) return null;
    if (!answer.ok) return { tone: "failed", text: answer.error || "Surgical section rewind halted by safety gate." };
    setPreview(null);
    onRewound();
    await refreshAtlas();
    const check = answer.isTypeChecked ? " · tsc verified 0 new errors" : "";
    return { tone: "done", text: `Rewound ${answer.restoredFiles.length} exclusive file(s) for "${section.title}" (pre-rewind backup tag: ${answer.preRewindTag}${check}).` };
  }

  const own = preview?.changes.filter(({ isShared }) => !isShared) ?? [];
  const shared = preview?.changes.filter(({ isShared }) => isShared) ?? [];
  const canRewind = own.length > 0 || (includeSharedFiles && confirmSharedFiles && shared.length > 0);
  return (
    <Form onSubmit={() => void run(show)} className="flex flex-col gap-3 overflow-y-auto p-3">
      <Field label="Section">
        <Select
          options={sections.map(({ id, title, route }) => ({ value: id, label: title, hint: route }))}
          value={section.id}
          onChange={(id) => {
            setChosen(id);
            setPreview(null);
          }}
        />
      </Field>
      <Field label="Back to" hint="A commit, a tag or a checkpoint. HEAD~1 is the commit before the last.">
        <TextInput value={targetRef} placeholder="HEAD~1" onChange={(ref) => {
          setTargetRef(ref);
          setPreview(null);
        }} />
      </Field>
      <Button type="submit" isBusy={isBusy} className="w-fit">Show what would change</Button>
      {preview && (
        <>
          <h3 className="font-semibold">{`As of ${preview.commitShort}`}</h3>
          {preview.changes.length === 0 && <p className="text-soft">The section is the same today.</p>}
          <ChangeList changes={own} />
          {shared.length > 0 && (
            <>
              <Checkbox label="Also files that other sections use" isChecked={includeSharedFiles} onChange={setIncludeSharedFiles} />
              {includeSharedFiles && (
                <>
                  <ChangeList changes={shared} />
                  <Checkbox label="I know that this changes the other sections as well" isChecked={confirmSharedFiles} onChange={setConfirmSharedFiles} />
                </>
              )}
            </>
          )}
          {preview.changes.length > 0 && (
            <Button kind="danger" icon={History} isBusy={isBusy} disabled={!canRewind} onClick={() => void run(rewind)} className="w-fit">
              {`Take ${section.title} back`}
            </Button>
          )}
        </>
      )}
    </Form>
  );
}

function ChangeList({ changes }: { changes: SectionRewindPreview["changes"] }) {
  return (
    <ul className="flex flex-col gap-1">
      {changes.map(({ filePath, change }) => (
        <li key={filePath} className="flex flex-wrap gap-x-2">
          <span className="font-mono text-code wrap-anywhere">{filePath}</span>
          <span className="text-soft">{changeWords[change]}</span>
        </li>
      ))}
    </ul>
  );
}
