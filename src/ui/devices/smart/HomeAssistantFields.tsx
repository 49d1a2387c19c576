/*
 * Lets the owner enter the address and the token of his Home Assistant, try them on his lights,
 * and choose whether lights act as a sign. The values live in the settings store: the fields show
 * what useServiceState reads from there and write back through updateSettings. If smartDeviceHub
 * has found a server and no address is set, one click takes it over.
 */
import { homeServer } from "#devices/smart/home-assistant.ts";
import { smartDeviceHub } from "#devices/smart/smart-device-hub.ts";
import { currentSettings, loadSettings, updateSettings } from "#settings/settings-store.ts";
import { SavedText } from "../../docks/settings/SavedText.tsx";
import { Button } from "../../kit/controls/Button.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { SecretInput } from "../../kit/fields/SecretInput.tsx";
import { Switch } from "../../kit/fields/Switch.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { showToast } from "../../kit/overlays/show-toast.ts";

/** The owner's own server for lights, heating and locks. */
export function HomeAssistantFields() {
  // The defaults stand in for settings that were never made, so the fields get text and the switch
  // a boolean.
  const { homeAssistantUrl = "", homeAssistantToken = "", smartLightSyncEnabled = false } = useServiceState(currentSettings);
  const found = useServiceState(smartDeviceHub, ({ pairedDevices }) => pairedDevices.find(({ brand }) => brand === "home_assistant"));
  // An empty address or token counts as missing, which keeps the trial button disabled.
  const isComplete = Boolean(homeAssistantUrl && homeAssistantToken);
  // Spreads the settings as they are when the update runs, so the others are kept. Typed text goes
  // through homeServer first; a found server is put together from its ip and port, with 8123 where
  // the port is unknown.
  const save = (homeAddress: string) => void updateSettings((settings) => ({ ...settings, homeAssistantUrl: homeAddress }));

  async function tryLights() {
    // Reads the settings at the moment of the click, and asks for all lights at once. That really
    // switches them on.
    const { ok, message } = await smartDeviceHub.callHomeAssistantService("light", "turn_on", "all", loadSettings());
    showToast(ok ? "Your lights should be on now." : message, ok ? {} : { tone: "failed" });
  }

  return (
    <>
      <Field label="Home Assistant's address" hint="It runs in your home and works them. Before a lock opens, you are asked.">
        <SavedText value={homeAssistantUrl} onSave={(text) => save(homeServer(text))} inputMode="url" placeholder="http://homeassistant.local:8123" />
      </Field>
      {found?.ip && !homeAssistantUrl && (
        <Button size="small" className="self-start" onClick={() => save(`http://${found.ip}:${found.port ?? 8123}`)}>{`Take the one found at ${found.ip}`}</Button>
      )}
      <Field label="Its access token" hint="In Home Assistant: your profile, Security, Long-lived access tokens. It stays in the vault of this computer.">
        <SecretInput value={homeAssistantToken} onChange={(token) => void updateSettings((settings) => ({ ...settings, homeAssistantToken: token.trim() }))} />
      </Field>
      <Button className="self-start" disabled={!isComplete} onClick={tryLights}>Try it: lights on</Button>
      <Switch
        label="Lights as a sign"
        hint="They change their colour when somebody urgent is on the phone."
        isOn={smartLightSyncEnabled}
        onChange={(isOn) => void updateSettings((settings) => ({ ...settings, smartLightSyncEnabled: isOn }))}
      />
    </>
  );
}
