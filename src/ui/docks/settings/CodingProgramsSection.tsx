import { Cable } from "lucide-react";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { SettingsSection } from "./SettingsSection.tsx";

/** The way to where they are connected, for an owner who looks for it here. */
export function CodingProgramsSection() {
  return (
    <SettingsSection title="Connected programs" hint="Claude Code, Cursor and others that speak MCP can take tasks from the studio.">
      <Button icon={Cable} className="self-start" onClick={() => sendWindowEvent("daravor-open-right-dock", "bridge")}>Connect or remove one</Button>
    </SettingsSection>
  );
}
