import { Cable } from "lucide-react";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { ProgramWindow } from "../bridge/ProgramWindow.tsx";
import { Button } from "../../kit/controls/Button.tsx";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { SplitStrip } from "./SplitStrip.tsx";
import { useShownProgram } from "./use-shown-program.ts";

/** The talk with a coding program, in the dock. */
export function ProgramPanel() {
  return (
    <>
      <SplitStrip />
      <Talk />
    </>
  );
}

function Talk() {
  const program = useShownProgram();
  if (program) return <ProgramWindow key={program.id} platformId={program.id} isDocked />;
  return (
    <EmptyState icon={Cable} action={<Button kind="primary" onClick={() => sendWindowEvent("daravor-open-right-dock", "bridge")}>Connect a coding program</Button>}>
      Connect a coding program, and you can talk to it here.
    </EmptyState>
  );
}
