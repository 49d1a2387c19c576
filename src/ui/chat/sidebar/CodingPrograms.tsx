/*
 * Lists the coding programs that are connected or have an alert waiting, one row for each
 * platform, as icons in the rail or as full rows. The programs come from the browser agent, the
 * alerts from the voice announcer and the active one from the relay; Entry turns them into the
 * texts and marks of a row. A click runs open, which brings up the chat, makes the program the one
 * that is talked to and may open the dock. The context menu leads to the studio for face and
 * voice.
 */
import { useState, type ComponentProps } from "react";
import type { BridgeProgram } from "#common/operations/bridge-operations.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { isCodingProgram } from "#projects/coder/coding-programs.ts";
import { directPlatformRelay, platformOf, type DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";
import { personaId, platformPersonaStore } from "#workbench/platforms/platform-persona.ts";
import { platformVoiceAnnouncer, type PlatformAttentionAlert } from "#workbench/platforms/platform-voice-announcer.ts";
import { ProgramFace } from "../../docks/bridge/ProgramFace.tsx";
import { ProgramStudio } from "../../docks/bridge/ProgramStudio.tsx";
import { arrangePanes } from "../../frame/arrange-panes.ts";
import { frameLayout } from "../../frame/frame-layout.ts";
import { classes } from "../../kit/classes.ts";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { getViewport } from "../../kit/hooks/use-viewport.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { ContextMenu } from "../../kit/overlays/ContextMenu.tsx";
import { Pill } from "../../kit/signs/Pill.tsx";
import { StatusDot } from "../../kit/signs/StatusDot.tsx";
import { focusComposer } from "../composer/focus-composer.ts";
import { talkToProgram } from "../composer/sending/route-target.ts";
import { openChatOfNews } from "./open-chat-of-news.ts";
import { talkHandsFree } from "./talk-hands-free.ts";

/** The coding programs that are there, and those that have left word. */
export function CodingPrograms({ isRail = false }: { isRail?: boolean }) {
  const programs = useBrowserAgent(({ bridgePrograms }) => bridgePrograms);
  const alerts = useServiceState(platformVoiceAnnouncer, (state) => state.alerts);
  const activeId = useServiceState(directPlatformRelay, (platform) => platform?.id);
  // The platform whose face and voice are being edited; null keeps the studio closed.
  const [inStudio, setInStudio] = useState<DirectPlatform | null>(null);
  // Alerts are kept under the persona's id, not the platform's, so each lookup has to go through
  // personaId.
  const hasWord = ({ platform }: BridgeProgram) => alerts[personaId(platform)] !== undefined;
  // An alert keeps a program in the list after it has disconnected, so that its word can still be
  // read. Copies are still apart here: if one of two is connected and the platform has an alert,
  // both are in listed, shown has one row, and that row counts as connected because it asks for
  // some connected copy.
  const listed = programs.filter((program) => isCodingProgram(program) && (program.isConnected || hasWord(program)));
  // Several copies of one program count as one.
  const shown = listed.filter(({ platform }, index) => listed.findIndex((other) => other.platform === platform) === index).map(platformOf);
  // Stands below the hooks, which React needs to run in the same order on each draw.
  if (shown.length === 0) return null;
  return (
    <>
      <ul aria-label="Coding programs" className={isRail ? "flex flex-col items-center gap-1 border-t border-line pt-1" : "flex shrink-0 flex-col px-2 pt-1"}>
        {shown.map((platform) => (
          <li key={platform.id}>
            <ContextMenu
              entries={[
                ...(platform.id === activeId ? [{ label: "Talk hands-free", onSelect: () => void talkHandsFree(platform) }] : []),
                { label: "Face and voice…", onSelect: () => setInStudio(platform) },
              ]}
            >
              <Entry
                platform={platform}
                alert={alerts[personaId(platform.id)]}
                isConnected={listed.some((program) => program.platform === platform.id && program.isConnected)}
                isActive={platform.id === activeId}
                isRail={isRail}
              />
            </ContextMenu>
          </li>
        ))}
      </ul>
      <ProgramStudio platform={inStudio} onClose={() => setInStudio(null)} />
    </>
  );
}

interface EntryProps extends ComponentProps<"button"> {
  platform: DirectPlatform;
  alert: PlatformAttentionAlert | undefined;
  isConnected: boolean;
  isActive: boolean;
  isRail: boolean;
}

/**
 * Whatever else the surrounding menu puts on its child arrives in menu and must reach the button.
 * It is spread first, so the type, click and class set below win over props of the same name.
 */
function Entry({ platform, alert, isConnected, isActive, isRail, ...menu }: EntryProps) {
  const hasVoice = useServiceState(platformPersonaStore, () => platformPersonaStore.getPersona(platform.id).voiceEnabled);
  // Asked before spokenText wherever a mark is chosen, so a request for approval is never shown as
  // merely ready.
  const needsOwner = alert?.reason === "needs_approval";
  const standing = isConnected ? `MCP connected${hasVoice ? " · 🔊 Voice" : ""}` : "Not there";
  // Undefined without an alert, and then the label falls back to standing. An approval with the
  // preview "Run the tests?" gives "✋ Needs Approval: Run the tests?"; otherwise the words depend
  // on whether there is a text to hear.
  const news = alert && `${needsOwner ? "✋ Needs Approval" : alert.spokenText ? "🔔 Ready — click to hear" : "🔔 Ready"}: ${alert.previewText}`;
  return (
    <button
      {...menu}
      type="button"
      aria-label={[platform.name, news ?? standing].join(" · ")}
      aria-current={isActive || undefined}
      title={isRail ? [platform.name, news, standing].filter(Boolean).join(" · ") : news}
      onClick={() => open(platform)}
      className={classes(
        "relative flex items-center rounded-control text-left transition-colors -outline-offset-2 hover:bg-hover aria-[current]:bg-hover",
        isRail ? "p-1.5" : "w-full gap-2 px-2 py-1",
      )}
    >
      <ProgramFace platform={platform} />
      {isRail && alert && <span aria-hidden className="absolute -top-0.5 -right-0.5 animate-breathe text-label">{needsOwner ? "✋" : "🔔"}</span>}
      {isRail && !alert && isConnected && <span className="absolute right-1 bottom-1"><StatusDot tone="done" /></span>}
      {!isRail && (
        <span className="min-w-0 flex-1">
          <span className="block truncate font-medium">{platform.name}</span>
          <span className="block truncate text-label text-soft">{alert ? `${alert.spokenText && "Click to hear: "}${alert.previewText}` : standing}</span>
        </span>
      )}
      {!isRail && alert && <Pill tone="waiting">{needsOwner ? "✋ Need You" : "🔔 Ready"}</Pill>}
    </button>
  );
}

/** The owner talks to it from now on, and sees what it writes where there is room beside the chat. */
function open(platform: DirectPlatform): void {
  // Comes first, because the layout further down is worked out from the state of the frame, which
  // this call may change.
  frameLayout.uncoverChat();
  openChatOfNews(platform);
  void talkToProgram(platform);
  // Measured at the click, from the window as it is now, so a resize since the last draw is taken
  // into account.
  const { dockSide } = arrangePanes(frameLayout.getState(), getViewport(), { width: innerWidth, height: innerHeight });
  // With "over" the dock would lie on the chat that was just uncovered, so it is left alone.
  if (dockSide !== "over") sendWindowEvent("daravor-open-right-dock", { tab: "platform", platformId: platform.id });
  // talkToProgram isn't awaited, so the composer gets the focus within the same click.
  focusComposer();
}
