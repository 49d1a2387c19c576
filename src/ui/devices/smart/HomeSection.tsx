import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { SettingsSection } from "../../docks/settings/SettingsSection.tsx";
import { HomeAssistantFields } from "./HomeAssistantFields.tsx";
import { HomeDevices } from "./HomeDevices.tsx";
import { ScreensAndPin } from "./ScreensAndPin.tsx";
import { WatchRow } from "./WatchRow.tsx";

/** What answers at the owner's home, and on his wrist. */
export function HomeSection() {
  return (
    <SettingsSection title="Watches, TV and home" hint="Ask for it in the chat: “Lights off”, “louder”, “show this on the TV”. Before a door opens, you are asked.">
      {/* The computer does it for a phone. */}
      {!isPairedPhone() && <HomeAssistantFields />}
      <HomeDevices />
      <WatchRow />
      <ScreensAndPin />
    </SettingsSection>
  );
}
