/*
 * Draws the card that says who holds the project's turn, with the action that fits it. The program
 * and the test state are read from the browser agent through a hook, describeTurn makes tone,
 * title and text of them and the project record, and the buttons follow from the turn baton. The
 * project hub carries out pausing and taking back, so this component changes no record itself.
 */
import { useEffect, useState } from "react";
import { programAtWork, programForTask } from "#agent/ide-bridge/bridge-programs.ts";
import { worksForProjectOnScreen } from "#projects/chats/project-on-screen.ts";
import { elapsedSecondsOf } from "#projects/hub/autopilot/milestone-clock.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord, ProjectWorkspaceState } from "#projects/hub/project-records.ts";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { Card } from "../../kit/layout/Card.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import { clockTime, describeTurn } from "./bridge-words.ts";
import { bringWorkBack, openProject } from "./bridge-actions.ts";

/** These open a folder when they are told to; the others are started in a terminal. */
const editors = new Set(["cursor", "vscode", "windsurf"]);

/** Only one at a time writes to the project: the studio, or the coding program that it gave a task. */
export function WhoIsAtWork({ project }: { project: ProjectRecord }) {
  // The second lookup is asked only where the first finds nothing. Title, text and the button that
  // opens the project all speak of this one program.
  const program = useBrowserAgent(() => programAtWork(dockedBrowserAgent, project) ?? programForTask(dockedBrowserAgent, project.path));
  // A session alone isn't enough: without the second condition, the card could speak of a test
  // while the agent works for another project.
  const isTested = useBrowserAgent(() => dockedBrowserAgent.activeDirectorQaSession !== null && worksForProjectOnScreen());
  const { turnBaton, telemetry } = project.workspaceState;
  const { tone, title, text, isTimed } = describeTurn(project, program, isTested);
  // Counts only once the turn isn't the program's. Work that can be brought back then comes before
  // the offer to open the project.
  const { rollbackUndoRef } = turnBaton;
  return (
    <Card
      tone={tone}
      title={title}
      aside={isTimed && <Pill tone={tone}><Stopwatch autopilot={project.workspaceState} /></Pill>}
      buttons={turnBaton.activeTurnOwner === "CODING_AGENT"
        ? (
          <>
            {isTimed && (
              <Button onClick={() => projectHub.setAutopilotPaused(project.id, !telemetry.isPaused)}>
                {telemetry.isPaused ? "Go on with the clock" : "Pause the clock"}
              </Button>
            )}
            <Button onClick={() => projectHub.forceReclaimTurnBaton(project.id)}>Take back</Button>
          </>
        )
        : rollbackUndoRef
          ? <Button onClick={() => bringWorkBack(project.id)}>Bring its work back</Button>
          : !program.isThere && editors.has(program.platform) && <Button onClick={() => openProject(project)}>{`Open it in ${program.name}`}</Button>}
    >
      {text}
    </Card>
  );
}

/** Ticks by itself, so that nothing else is drawn again every second. */
function Stopwatch({ autopilot }: { autopilot: ProjectWorkspaceState }) {
  // Date.now is handed over uncalled, so React calls it for the first value only and not at each
  // drawing.
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    // The time is read anew at each tick instead of adding a second, so late ticks don't make the
    // clock drift.
    const timer = setInterval(() => setNow(Date.now()), 1000);
    // Without this, the timer would run on after the clock has left the card, as when isTimed
    // turns false.
    return () => clearInterval(timer);
  }, []);
  return <>{`${autopilot.telemetry.isPaused ? "Paused at " : ""}${clockTime(elapsedSecondsOf(autopilot, now))}`}</>;
}
