import { Fingerprint, KeyRound, LogIn, Paperclip, Plus, Send } from "lucide-react";
import { useRef } from "react";
import { IconButton } from "../../../kit/controls/IconButton.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { useViewport } from "../../../kit/hooks/use-viewport.ts";
import { Menu } from "../../../kit/overlays/Menu.tsx";
import { ingestComposerFiles } from "../../attachments/ingest-files.ts";
import { openSecureBlock } from "../../secure/secure-block.ts";
import { focusComposer } from "../focus-composer.ts";
import { composerRouteTarget, routeTargets } from "../sending/route-target.ts";

/** What the owner can give along with a message. */
export function AddMenu() {
  const input = useRef<HTMLInputElement>(null);
  const chosenTarget = useServiceState(composerRouteTarget);
  const isPhone = useViewport() === "phone";
  const targets = routeTargets.map(({ target, label }) => ({
    label,
    isChecked: target === chosenTarget,
    onSelect: () => {
      composerRouteTarget.update(target);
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
          ...(isPhone ? [{ heading: "Send messages to" }, ...targets] : [{ label: "Send messages to", icon: Send, entries: targets }]),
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
