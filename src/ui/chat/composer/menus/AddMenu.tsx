import { Fingerprint, KeyRound, LogIn, Paperclip, Plus, Send, Target } from "lucide-react";
import { useRef } from "react";
import { BrandConfig } from "#settings/brand-config.ts";
import { turnState } from "#turn/turn-state.ts";
import { directPlatformRelay, listPlatforms } from "#workbench/platforms/direct-platform-relay.ts";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { useBrowserAgent } from "../../../kit/hooks/use-browser-agent.ts";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { useViewport } from "../../../kit/hooks/use-viewport.ts";
import { Menu } from "../../../kit/overlays/Menu.tsx";
import { ingestComposerFiles } from "../../attachments/ingest-files.ts";
import { openSecureBlock } from "../../secure/secure-block.ts";
import { focusComposer } from "../focus-composer.ts";
import { useTaskKinds } from "./task-kinds.ts";
import { composerRouteTarget, routeTargets, sendTo, shareWithProgram, talkToProgram } from "../sending/route-target.ts";

/** What the owner can give along with a message. */
export function AddMenu({ sessionId }: { sessionId: string }) {
  const input = useRef<HTMLInputElement>(null);
  const chosenTarget = useServiceState(composerRouteTarget);
  const chosenProgram = useServiceState(directPlatformRelay)?.id;
  const isShared = useServiceState(turnState, ({ pinnedRouteMode }) => pinnedRouteMode === "auto");
  const programs = useBrowserAgent(({ bridgePrograms }) => bridgePrograms);
  const isPhone = useViewport() === "phone";
  const kinds = useTaskKinds(sessionId);
  const targets = [
    ...routeTargets.map(({ target, label }) => ({ label, isChecked: !chosenProgram && target === chosenTarget, choose: () => sendTo(target) })),
    ...listPlatforms(programs).map((platform) => ({
      label: platform.name, isChecked: platform.id === chosenProgram, choose: () => void talkToProgram(platform),
    })),
    ...(chosenProgram ? [{ label: `${BrandConfig.assistantName} answers the rest`, isChecked: isShared, choose: shareWithProgram }] : []),
  ].map(({ choose, ...entry }) => ({
    ...entry,
    onSelect: () => {
      choose();
      focusComposer();
    },
  }));
  return (
    <>
      <Menu
        trigger={<IconButton icon={Plus} label="Add files and more" />}
        entries={[
          { label: "Attach files…", icon: Paperclip, onSelect: () => input.current?.click() },
          "line",
          { heading: "Hidden from the model" },
          { label: "API key…", icon: KeyRound, onSelect: () => openSecureBlock("api_key") },
          { label: "Login…", icon: LogIn, onSelect: () => openSecureBlock("login") },
          { label: "One-time code…", icon: Fingerprint, onSelect: () => openSecureBlock("2fa") },
          "line",
          // Beside the menu of a phone there is no room for another.
          ...(isPhone
            ? [{ heading: "Send messages to" }, ...targets, { heading: "Kind of task" }, ...kinds]
            : [{ label: "Send messages to", icon: Send, entries: targets }, { label: "Kind of task", icon: Target, entries: kinds }]),
        ]}
      />
      <input
        ref={input}
        type="file"
        multiple
        hidden
        onChange={({ currentTarget }) => {
          void ingestComposerFiles([...(currentTarget.files ?? [])]);
          // Else choosing the same file again would go unnoticed.
          currentTarget.value = "";
          focusComposer();
        }}
      />
    </>
  );
}
