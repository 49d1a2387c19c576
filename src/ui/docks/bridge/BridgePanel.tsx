/*
 * Lays out the coding tab from three facts: which project is on screen, whether the studio is at
 * work for that project, and whether a coding program exists. Without a program it offers to
 * connect one; with one it shows the work, the programs and the messages. Testing needs a project
 * that is at hand, and going live needs a program as well. The connect dialog is opened from
 * either of two buttons and shares one flag held here.
 */
import { Cable, Plus } from "lucide-react";
import { useEffect, useState } from "react";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { hasCodingProgram } from "#agent/ide-bridge/bridge-programs.ts";
import { ensureThreePlansCheckedBeforeTask } from "#agent/ide-bridge/bridge-methods.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { shownProject, worksForProjectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { Panel } from "../../kit/layout/Panel.tsx";
import { dockState } from "../right-dock/dock-state.ts";
import { ConnectDialog } from "./ConnectDialog.tsx";
import { DirectorQaButtons } from "./DirectorQaButtons.tsx";
import { GoingLive } from "./GoingLive.tsx";
import { Messages } from "./Messages.tsx";
import { OtherWays } from "./OtherWays.tsx";
import { Programs } from "./Programs.tsx";
import { WaitingForOwner } from "./WaitingForOwner.tsx";
import { WhoIsAtWork } from "./WhoIsAtWork.tsx";
import { WhoWritesCode } from "./WhoWritesCode.tsx";

/** The owner's coding programs: who is at work on his project, and what they and the studio tell each other. */
export function BridgePanel() {
  const project = useServiceState(shownProject);
  // Gates the test and release buttons below. While it is false and a project is open, a sentence
  // about the other chat stands in their place.
  const isAtHand = useServiceState(projectHub, worksForProjectOnScreen);
  const hasProgram = useBrowserAgent(hasCodingProgram);
  const [isConnecting, setIsConnecting] = useState(false);
  // Called before the early return, as hooks must run in the same order on every render. With no
  // project it gets "", for which the effect does nothing.
  useProjectInfo(project?.path ?? "");
  // Both a missing bridge and a bridge without this one method end here, so nothing below has to
  // ask again whether programs can be added.
  if (!getShellBridge()?.bridgeAddProgram) return <EmptyState icon={Cable}>Coding programs need the studio's program on this computer.</EmptyState>;

  const connect = () => setIsConnecting(true);
  return (
    <Panel title="Coding" actions={hasProgram && <IconButton icon={Plus} label="Connect another program" onClick={connect} />}>
      {!hasProgram && project && <WaitingForOwner project={project} />}
      {hasProgram ? (
        <>
          {project ? <WhoIsAtWork project={project} /> : <p className="text-soft">Open a project, and your coding program can work on it.</p>}
          {project && <WaitingForOwner project={project} />}
          <Programs />
          <Messages project={project} />
          {project && <WhoWritesCode project={project} />}
        </>
      ) : (
        <EmptyState icon={Cable} action={<Button kind="primary" onClick={connect}>Connect a coding program</Button>}>
          Connect the program that writes your code, such as Claude Code or Cursor, and give it tasks in the chat.
        </EmptyState>
      )}
      {project && isAtHand && <DirectorQaButtons hasProgram={hasProgram} />}
      {hasProgram && project && isAtHand && <GoingLive />}
      {project && !isAtHand && <p className="text-soft">{`You can test it${hasProgram ? " and take it live" : ""} when the task in the other chat is done.`}</p>}
      <OtherWays />
      <ConnectDialog isOpen={isConnecting} onClose={() => setIsConnecting(false)} />
    </Panel>
  );
}

/** Its servers and plans may have changed since the tab was last open. */
function useProjectInfo(folder: string): void {
  const isShown = useServiceState(dockState, ({ tab }) => tab === "bridge");
  // Runs again when the folder changes and when the tab turns to "bridge". Going to another tab
  // and back therefore checks once more, while a folder change behind another tab waits until this
  // one is shown.
  useEffect(() => {
    if (folder && isShown) void ensureThreePlansCheckedBeforeTask(dockedBrowserAgent);
  }, [folder, isShown]);
}
