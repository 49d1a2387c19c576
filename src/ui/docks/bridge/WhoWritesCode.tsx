/*
 * Offers the three ways of working in a select and hands the chosen one to the project hub under
 * the project's id. It keeps no state: the select is given the executionMode of the record passed
 * in.
 */
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord, ProjectWorkspaceState } from "#projects/hub/project-records.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { Field } from "../../kit/fields/Field.tsx";
import { Select } from "../../kit/fields/Select.tsx";

/**
 * The values are typed by executionMode, so a misspelt one doesn't compile. A mode that is left
 * out here does compile, and can't be chosen.
 */
const ways: readonly { value: ProjectWorkspaceState["executionMode"]; label: string; hint: string }[] = [
  { value: "director", label: "Your coding program", hint: `${BrandConfig.assistantName} gives it tasks and tests what it delivers.` },
  { value: "standalone_coder", label: BrandConfig.assistantName, hint: "It changes the files itself." },
  { value: "hybrid_autofix", label: "Both", hint: `${BrandConfig.assistantName} mends small faults itself and leaves the rest to the program.` },
];

/** The owner's choice for this project alone. */
export function WhoWritesCode({ project: { id, workspaceState } }: { project: ProjectRecord }) {
  return (
    <Field label="Who writes the code of this project">
      <Select options={ways} value={workspaceState.executionMode} onChange={(executionMode) => void projectHub.setCodingWay(id, { executionMode })} />
    </Field>
  );
}
