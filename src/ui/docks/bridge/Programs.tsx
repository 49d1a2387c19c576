/*
 * Lists the programs known to the bridge with their state, pending alerts and actions, and draws
 * nothing when there are none. Each row turns its program into a platform, by which it finds face,
 * voice and alert. The rows share one confirm dialog and one studio: the states leaving and
 * inStudio hold the program or platform these are about, and null keeps them closed.
 */
import { Columns2, Ellipsis, MessageSquare, Smile, SquareArrowOutUpRight, Unplug } from "lucide-react";
import { useState } from "react";
import type { BridgeProgram } from "#common/operations/bridge-operations.ts";
import { fileName } from "#common/text/file-name.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { listPlatforms, platformOf, type DirectPlatform } from "#workbench/platforms/direct-platform-relay.ts";
import { personaId } from "#workbench/platforms/platform-persona.ts";
import { platformVoiceAnnouncer, type PlatformAttentionAlert } from "#workbench/platforms/platform-voice-announcer.ts";
import { isCodingProgram } from "#projects/coder/coding-programs.ts";
import { projectInFolder } from "#projects/hub/project-in-folder.ts";
import { nameWithCompany } from "#projects/hub/project-records.ts";
import { focusComposer } from "../../chat/composer/focus-composer.ts";
import { talkToProgram } from "../../chat/composer/sending/route-target.ts";
import { openChatOfNews } from "../../chat/sidebar/open-chat-of-news.ts";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { dayAndClock } from "../../kit/dates.ts";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { ConfirmDialog } from "../../kit/overlays/ConfirmDialog.tsx";
import { Menu } from "../../kit/overlays/Menu.tsx";
import { useSurroundingOverlay } from "../../kit/overlays/overlay-layer.ts";
import { Pill } from "../../kit/signs/Pill.tsx";
import { StatusDot } from "../../kit/signs/StatusDot.tsx";
import { disconnectProgram } from "./bridge-actions.ts";
import { openProgramWindow } from "./open-program-window.ts";
import { ProgramFace } from "./ProgramFace.tsx";
import { ProgramStudio } from "./ProgramStudio.tsx";
import { ProgramVoiceButton } from "./ProgramVoiceButton.tsx";

/** Who may take tasks, and who is there to do so. */
export function Programs() {
  const programs = useBrowserAgent(({ bridgePrograms }) => bridgePrograms);
  const alerts = useServiceState(platformVoiceAnnouncer, (state) => state.alerts);
  // May be missing, which is why talkTo calls it with "?.".
  const { close: uncoverChat } = useSurroundingOverlay();
  // Holds the whole record, as the dialog needs the label for its title and hands the record to
  // disconnectProgram. Nothing is cut off until the owner confirms.
  const [leaving, setLeaving] = useState<BridgeProgram | null>(null);
  const [inStudio, setInStudio] = useState<DirectPlatform | null>(null);
  // Must stay below the hooks, since React needs the same hooks in every draw, also when the list
  // becomes empty.
  if (programs.length === 0) return null;

  // The order matters: what covers the chat is closed first, then the chat is opened and the
  // program made the one addressed, and the focus comes last, so that it ends in the composer.
  // talkToProgram isn't awaited, so the focus doesn't wait for it.
  function talkTo(platform: DirectPlatform) {
    uncoverChat?.();
    openChatOfNews(platform);
    void talkToProgram(platform);
    focusComposer();
  }

  return (
    <section aria-label="Programs">
      <h3 className="caps pt-2">Programs</h3>
      <ul className="flex flex-col">
        {programs.map((program) => {
          const { id, label, isConnected } = program;
          const platform = platformOf(program);
          // A list of one serves as the test: if listPlatforms leaves nothing of it, the row has
          // no voice or talk button. This is a separate question from isCodingProgram, which
          // decides on the face and the first three menu entries.
          const canTalk = listPlatforms([program]).length > 0;
          // Alerts are kept by persona id, while rows are keyed by the program's own id. Two rows
          // with the same platform id therefore show the same alert. Without one this is
          // undefined, and the line below the name is left out.
          const alert = alerts[personaId(platform.id)];
          return (
            <li key={id} className="flex min-h-row items-center gap-2 border-b border-line py-1 last:border-0">
              <StatusDot tone={isConnected ? "done" : "neutral"} label={isConnected ? "Connected" : "Not there"} />
              {isCodingProgram(program) && <ProgramFace platform={platform} />}
              <div className="min-w-0 flex-1">
                <p className="truncate">{label} <span className="text-soft">{whereabouts(program)}</span></p>
                {alert && <Alert alert={alert} onHear={() => void hear(platform)} />}
              </div>
              {canTalk && <ProgramVoiceButton platform={platform} size="small" />}
              {canTalk && <IconButton icon={MessageSquare} size="small" label={`Talk to ${label}`} onClick={() => talkTo(platform)} />}
              <Menu
                align="end"
                trigger={<IconButton icon={Ellipsis} size="small" label={`More for ${label}`} />}
                entries={[
                  ...(!isCodingProgram(program) ? [] : [
                    { label: "Face and voice…", icon: Smile, onSelect: () => setInStudio(platform) },
                    { label: "Open beside the browser", icon: Columns2, onSelect: () => openInDock(platform) },
                    { label: "Open in its own window", icon: SquareArrowOutUpRight, onSelect: () => openProgramWindow(platform.id) },
                    "line" as const,
                  ]),
                  { label: "Disconnect…", icon: Unplug, isDangerous: true, onSelect: () => setLeaving(program) },
                ]}
              />
            </li>
          );
        })}
      </ul>
      <ProgramStudio platform={inStudio} onClose={() => setInStudio(null)} />
      <ConfirmDialog
        isOpen={leaving !== null}
        title={`Disconnect ${leaving?.label ?? ""}?`}
        text="It gets no more tasks. To come back, it has to be connected anew."
        confirmLabel="Disconnect"
        isDangerous
        onConfirm={() => leaving && void disconnectProgram(leaving)}
        onClose={() => setLeaving(null)}
      />
    </section>
  );
}

/**
 * Only sends the event. Opening the dock is up to whoever listens for it, so the name and the
 * fields have to match what is expected there.
 */
function openInDock({ id }: DirectPlatform): void {
  sendWindowEvent("daravor-open-right-dock", { tab: "platform", platformId: id, forceSplit: true });
}

/**
 * The owner has clicked to hear this, so it may cut in on a local speaker. The call that
 * ProgramWindow makes on focus doesn't ask for that.
 */
function hear({ id }: DirectPlatform): Promise<boolean> {
  return platformVoiceAnnouncer.consumeAndSpeakPendingAlert(id, loadSettings(), { allowPreemptLocalSpeaker: true });
}

/**
 * Any reason other than "needs_approval" shows as ready. The invitation to click stands there only
 * when the alert has a spokenText; otherwise the preview stands alone.
 */
function Alert({ alert: { reason, previewText, spokenText }, onHear }: { alert: PlatformAttentionAlert; onHear: () => void }) {
  return (
    <button type="button" className="flex max-w-full items-center gap-2 rounded-control text-left text-label text-soft hover:text-strong" onClick={onHear}>
      <Pill tone="waiting">{reason === "needs_approval" ? "✋ Need You" : "🔔 Ready"}</Pill>
      <span className="truncate">{spokenText ? `Click to hear: ${previewText}` : previewText}</span>
    </button>
  );
}

/**
 * While connected, the folder counts: a known project gives its name with the company, an unknown
 * folder its file name, and no folder "ready". Once the program is gone, the folder is ignored and
 * the time it was last seen is told. Without such a time, it "wasn't here yet".
 */
function whereabouts({ isConnected, lastSeenAt, projectPath }: BridgeProgram): string {
  const project = projectInFolder(projectPath);
  if (isConnected) return projectPath ? `in ${project ? nameWithCompany(project) : fileName(projectPath)}` : "ready";
  return lastSeenAt ? `last here ${dayAndClock.format(lastSeenAt)}` : "wasn't here yet";
}
