/*
 * Shows what a program is built with, after its name or path is submitted. The result arrives
 * through the shared view state in two independent halves, the program file and the app archive,
 * and either can be there without the other. Each section checks its own half and leaves itself
 * out when it has nothing to list, and the invitation shows only while both are missing.
 */
import { AppWindow, ScanSearch } from "lucide-react";
import { Button } from "../../../kit/controls/Button.tsx";
import { Form } from "../../../kit/fields/Form.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../../kit/layout/EmptyState.tsx";
import { NameList, ReportSection } from "./ReportSection.tsx";
import { inspectProgram, typeTarget, xrayView } from "./xray-view.ts";

/** What a program on this computer is built with. */
export function ProgramReportView() {
  const { targetPath, program, archive, isInspecting } = useServiceState(xrayView);
  // The archive or its package data can be missing. The empty objects keep the unpacking and the
  // key listing below from throwing, and the title then falls back to "App archive".
  const { name, version, dependencies = {} } = archive?.packageJson ?? {};
  // Only the names of the packages are shown, not the versions asked for.
  const packages = Object.keys(dependencies);
  // The title is the last filled part of the path, split at both kinds of slash: "C:\Apps\Notes\"
  // gives "Notes". In the archive's hint a missing version is filtered out along with its dot:
  // "Version 2.1.0 · 14 modules of its own" shrinks to "14 modules of its own".
  return (
    <>
      <Form onSubmit={() => void inspectProgram(targetPath)} className="flex gap-2">
        <TextInput aria-label="Program" placeholder="Name or path of a program" value={targetPath} onChange={typeTarget} className="flex-1" />
        <Button type="submit" kind="primary" icon={ScanSearch} isBusy={isInspecting} takesNext>Inspect</Button>
      </Form>
      {!program && !archive && <EmptyState icon={AppWindow}>Name a program of this computer, and see here what it is built with. It is not started.</EmptyState>}
      {program && (
        <ReportSection title={program.source.split(/[\\/]/).findLast(Boolean) ?? program.source} hint={`${program.subsystem} · ${program.architecture} · ${program.format}`}>
          {program.frameworkHints.length > 0 && <p><span className="text-soft">Made with</span> {program.frameworkHints.join(", ")}</p>}
        </ReportSection>
      )}
      {archive && (
        <ReportSection title={name ?? "App archive"} hint={[version && `Version ${version}`, `${archive.parsedJsModules} modules of its own`].filter(Boolean).join(" · ")}>
          {packages.length > 0 && <NameList names={packages} />}
        </ReportSection>
      )}
      {archive && archive.discoveredIpcChannels.length > 0 && (
        <ReportSection title="Commands" hint="What its window can ask of the program behind it."><NameList names={archive.discoveredIpcChannels} /></ReportSection>
      )}
      {program && program.importedDlls.length > 0 && (
        <ReportSection title="Libraries" hint="What it needs of the system."><NameList names={program.importedDlls} /></ReportSection>
      )}
    </>
  );
}
