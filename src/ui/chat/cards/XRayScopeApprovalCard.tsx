/*
 * Lets the owner pick features of an inspected app and a place for them, then announces the
 * choice. ScopeChoice keeps the picks in its own state, which starts from the proposal and doesn't
 * follow later changes to it. Approving records the scope, sets the mode and sends a window event
 * with the same approval; a decision to build nothing takes this way too. Once the proposal has
 * approvedAt, ApprovedScope replaces the form and reads everything from the proposal.
 */
import { useState } from "react";
import { setXrayMode } from "#conversation/limits/xray-mode.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { XRayDestination, XRayProposal } from "#workbench/xray/xray-proposal.ts";
import { recordXRayScopeApproval } from "#workbench/xray/xray-scope.ts";
import { xrayModeOptions } from "../../docks/panels/xray/xray-mode-options.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Checkbox } from "../../kit/fields/Checkbox.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { SegmentedControl } from "../../kit/fields/SegmentedControl.tsx";
import { Select } from "../../kit/fields/Select.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Card } from "../../kit/layout/Card.tsx";
import { Fold } from "../../kit/layout/Fold.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";

interface XRayScopeApprovalCardProps {
  messageId: string;
  proposal: XRayProposal;
}

/** What of an inspected app the owner wants for himself, and where. Nothing is built before he has said so. */
export function XRayScopeApprovalCard({ messageId, proposal }: XRayScopeApprovalCardProps) {
  // These are two components, so the form's state is dropped when the approval arrives.
  return proposal.approvedAt ? <ApprovedScope proposal={proposal} /> : <ScopeChoice messageId={messageId} proposal={proposal} />;
}

function ScopeChoice({ messageId, proposal }: XRayScopeApprovalCardProps) {
  const { sessionId, proposalId, targetLabel, targetUrlOrPath, features, suggestedNewProjectPath } = proposal;
  // A project without a path is left out, as its path becomes the destination of a merge.
  const projects = useServiceState(projectHub, ({ projects: all }) => all.filter(({ path }) => path));
  // Only the wish; destinationMode below is what counts.
  const [chosenMode, setDestinationMode] = useState<XRayDestination>(proposal.recommendedDestination);
  const [chosenProjectId, setProjectId] = useState(proposal.activeProjectId);
  const [projectName, setProjectName] = useState(proposal.suggestedNewProjectName);
  const [folder, setFolder] = useState("");
  // Turns false only when approve has had the folder looked up and refused.
  const [hasFolder, setHasFolder] = useState(true);
  const [xrayMode, setMode] = useState(proposal.defaultXRayMode);
  const [selectedIds, setSelectedIds] = useState<ReadonlySet<string>>(new Set(features.filter((feature) => feature.selectedByDefault).map(({ id }) => id)));

  // An id that is not in the list, such as that of a project without a path, falls back on the
  // first one. With no projects this is undefined.
  const project = projects.find(({ id }) => id === chosenProjectId) ?? projects[0];
  // Merging needs a project. This is worked out at each drawing and not stored, so the wish to
  // merge takes effect again when a project turns up.
  const destinationMode = chosenMode === "merge_active_project" && !project ? "scaffold_new_project" : chosenMode;
  const isBuilt = destinationMode !== "explain_only";
  // Building needs at least one feature; building nothing needs none.
  const isIncomplete = isBuilt && selectedIds.size === 0;

  async function approve() {
    if (isIncomplete) return;
    const isMerge = destinationMode === "merge_active_project";
    // Else a new one would take its place in silence.
    const chosen = destinationMode === "scaffold_new_project" && folder.trim() ? await getShellBridge()?.projectsListFolders?.({ path: folder }).catch(() => null) : null;
    // Leaves the form open with the error under the field. A null answer, from a failed call,
    // doesn't count as a refusal.
    if (chosen && !(chosen.ok && chosen.mayOpen)) return setHasFolder(false);
    // The shell's path goes before the typed one, and an empty field gives the suggested path. A
    // name of mere spaces becomes "Clean Room Rebuild". With "explain_only" both stay empty.
    const newProject = isBuilt ? { path: chosen?.path ?? (folder.trim() || suggestedNewProjectPath), name: projectName.trim() || "Clean Room Rebuild" } : { path: "", name: "" };
    // Only a merge takes the existing project; in the other modes the left side is false and
    // newProject is used.
    const destination = (isMerge && project) || newProject;
    // The ids stand in the order in which they were ticked, the features in that of the proposal.
    const approval = {
      messageId, sessionId, proposalId, targetLabel, targetUrlOrPath, destinationMode, xrayMode,
      destinationPath: destination.path, projectName: destination.name, ...(isMerge && project && { projectId: project.id }),
      selectedFeatureIds: [...selectedIds], selectedFeatures: features.filter(({ id }) => selectedIds.has(id)),
    };
    // Comes before the event, whose listeners may act on the approval at once.
    recordXRayScopeApproval(sessionId, approval);
    setXrayMode(xrayMode);
    sendWindowEvent("daravor-approve-xray-scope", approval);
  }

  function toggle(id: string, isSelected: boolean) {
    // Builds a new set, since React would skip the drawing if it got the same one back. It starts
    // from the latest ids, so quick clicks add up: ticking "a" with only "b" chosen gives "b",
    // "a".
    setSelectedIds((ids) => new Set(isSelected ? [...ids, id] : [...ids].filter((other) => other !== id)));
  }

  return (
    <Card
      tone="waiting"
      title={`Build something like ${targetLabel}?`}
      buttons={<Button kind="primary" disabled={isIncomplete} onClick={approve}>{isBuilt ? "Build it" : "Build nothing"}</Button>}
    >
      <div className="flex flex-col gap-4 pt-2 text-strong">
        <SegmentedControl
          label="Where it goes"
          options={[
            ...(project ? [{ value: "merge_active_project", label: "In my project" } as const] : []),
            { value: "scaffold_new_project", label: "As a new project" }, { value: "explain_only", label: "No" },
          ]}
          value={destinationMode}
          onChange={setDestinationMode}
        />
        {destinationMode === "merge_active_project" && (
          <Field label="Project">
            <Select options={projects.map(({ id, name, path }) => ({ value: id, label: name, hint: path }))} value={project?.id ?? null} onChange={setProjectId} />
          </Field>
        )}
        {destinationMode === "scaffold_new_project" && (
          <>
            <Field label="Name"><TextInput value={projectName} onChange={setProjectName} /></Field>
            <Fold label="Choose its folder">
              <Field
                label="Folder"
                hint="One that is there already. Left empty, the project gets a new one."
                error={hasFolder ? null : "There is no such folder, or none that may become a project."}
              >
                <TextInput
                  value={folder}
                  onChange={(text) => {
                    setFolder(text);
                    // The refusal was about the former text; the new one is looked up at the next
                    // approval.
                    setHasFolder(true);
                  }}
                />
              </Field>
            </Fold>
          </>
        )}
        {isBuilt && (
          <>
            <fieldset className="flex flex-col gap-1">
              <legend className="pb-1 font-medium">What it gets</legend>
              {features.map(({ id, label, description }) => (
                <div key={id}>
                  <Checkbox label={label} isChecked={selectedIds.has(id)} onChange={(isSelected) => toggle(id, isSelected)} />
                  <p className="-mt-1 pl-6 text-soft wrap-anywhere">{description}</p>
                </div>
              ))}
            </fieldset>
            <Field label="Look" hint={xrayModeOptions.find(({ value }) => value === xrayMode)?.hint}>
              <Select options={xrayModeOptions} value={xrayMode} onChange={setMode} />
            </Field>
          </>
        )}
      </div>
    </Card>
  );
}

function ApprovedScope({ proposal }: { proposal: XRayProposal }) {
  const { targetLabel, features, approvedDestinationMode, approvedDestinationPath, approvedFeatureIds = [] } = proposal;
  // Keeps the proposal's order and passes over approved ids that match no feature. Without
  // approved ids the list is empty.
  const labels = features.filter(({ id }) => approvedFeatureIds.includes(id)).map(({ label }) => label);
  // A missing mode counts as built, since only "explain_only" says otherwise.
  const isBuilt = approvedDestinationMode !== "explain_only";
  return (
    <Card tone="done" title={isBuilt ? `Something like ${targetLabel}` : `Nothing like ${targetLabel} is built`} aside={isBuilt && <Pill tone="done">Approved</Pill>}>
      {isBuilt && <p>{labels.join(", ")}</p>}
      {isBuilt && <p className="font-mono text-code wrap-anywhere">{approvedDestinationPath}</p>}
    </Card>
  );
}
