import { isPairedPhone } from "#models/home-base/home-base-pairing.ts";
import { SettingsSection } from "../../docks/settings/SettingsSection.tsx";
import { Fold } from "../../kit/layout/Fold.tsx";
import { HomeAssistantFields } from "./HomeAssistantFields.tsx";
import { HomeDevices } from "./HomeDevices.tsx";
import { ScreensAndPin } from "./ScreensAndPin.tsx";
import { WatchRow } from "./WatchRow.tsx";

/** What answers at the owner's home, and on his wrist. */
export function HomeSection() {
  return (
    <SettingsSection title="Watches, TV and home" hint="Ask in the chat: “Lights off”, “louder”, “show this on the TV”.">
      <HomeDevices />
      <WatchRow />
      <ScreensAndPin />
      {/* The computer does it for a phone. */}
      {!isPairedPhone() && <Fold label="Lights, heating and locks"><HomeAssistantFields /></Fold>}
    </SettingsSection>
  );
}
