/*
 * Shows the settings for messages that services send in by themselves: a switch for reading them,
 * a choice of service, and the webhook address to enter there. Choosing a service asks for the
 * workspace's token and builds the address from it; renewing rotates that token and then goes
 * through the same choice again. Service and address are stored together with the workspace they
 * were made for, so they vanish when another project comes on screen, without a reset. While the
 * gateway is closed only a note appears, and without a connected cloud gateway nothing does.
 */
import { useState } from "react";
import { officialApiProviders } from "#connectors/catalogue/official-providers.ts";
import { officialApiService } from "#connectors/official-api/official-api-service.ts";
import { workspaceOnScreen } from "#connectors/official-api/workspace.ts";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { closedGatewayNote, isGatewayOpen } from "#settings/ask-gateway.ts";
import { BrandConfig, isCloudGatewayConnected } from "#settings/brand-config.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { CopyButton } from "../../../kit/controls/CopyButton.tsx";
import { Field } from "../../../kit/fields/Field.tsx";
import { Select } from "../../../kit/fields/Select.tsx";
import { Switch } from "../../../kit/fields/Switch.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { ConfirmDialog } from "../../../kit/overlays/ConfirmDialog.tsx";
import { showToast } from "../../../kit/overlays/show-toast.ts";
import { SettingsSection } from "../SettingsSection.tsx";

/**
 * Providers marked `zeroConfigPublic` give an empty array, which `flatMap` drops, so they can't be
 * chosen here.
 */
const senders = officialApiProviders.flatMap(({ id, name, zeroConfigPublic }) => (zeroConfigPublic ? [] : [{ value: id, label: name }]));

/** What services tell without being asked, such as a new order. */
export function WebhookSection() {
  // Read once when the section mounts. From then on this copy moves the switch, and the service
  // keeps the setting itself.
  const [isOn, setIsOn] = useState(() => officialApiService.isAutoReactEnabled());
  const workspaceId = useServiceState(shownProject, () => workspaceOnScreen());
  // `workspaceId` says whom the other two belong to. A choice made for workspace A counts as empty
  // while B is on screen, and is there again when A returns.
  const [chosen, setChosen] = useState({ workspaceId: "", sender: "", address: "" });
  // Another company has other addresses.
  const { sender, address } = chosen.workspaceId === workspaceId ? chosen : { sender: "", address: "" };
  // True while the question is open, not while the token is being rotated.
  const [isRenewing, setIsRenewing] = useState(false);

  async function choose(providerId: string) {
    setChosen({ workspaceId, sender: providerId, address: "" });
    // The service was set before this wait, so the select shows it at once, while the empty
    // address keeps the old one from being copied under the new name.
    const { workspaceId: place, webhookToken } = await officialApiService.ensureWorkspaceWebhookToken(workspaceId);
    // Built with the workspace id that came back with the token, not with the one that was asked
    // for.
    const address = officialApiService.buildAuthenticatedWebhookUrl(place, providerId, webhookToken);
    // He may have chosen another one meanwhile.
    setChosen((now) => (now.workspaceId === workspaceId && now.sender === providerId ? { ...now, address } : now));
  }

  async function renew() {
    setIsRenewing(false);
    // The token belongs to the workspace and not to one service, so this changes the addresses of
    // all its services.
    const { ok } = await officialApiService.rotateWorkspaceWebhookToken(workspaceId);
    showToast(ok ? "The old addresses no longer work. Give your services the new ones." : "The maker's cloud didn't answer. The old addresses still work.", ok ? {} : { tone: "failed" });
    // Runs after a failed rotation too, and shows the address for whatever token is then in force.
    // With no service chosen there is no address to rebuild.
    if (sender) await choose(sender);
  }

  const hint = `${BrandConfig.assistantName} tells you of new orders and messages in a chat of its own.`;
  // The early returns stand below the hooks, because React needs the same hooks in the same order
  // at each render.
  if (!isCloudGatewayConnected()) return null;
  if (!isGatewayOpen()) return <SettingsSection title="Messages from services" hint={closedGatewayNote()}>{null}</SettingsSection>;
  return (
    <SettingsSection title="Messages from services" hint={hint}>
      <Switch
        label={`Let ${BrandConfig.assistantName} read them`}
        hint="Looks every five minutes for what has come for the project that is open."
        isOn={isOn}
        onChange={(next) => {
          // Both calls are needed: the first stores the choice, the second redraws the switch.
          officialApiService.setAutoReactEnabled(next);
          setIsOn(next);
        }}
      />
      <Field label="Service">
        <Select options={senders} value={sender || null} onChange={(providerId) => void choose(providerId)} />
      </Field>
      {address && (
        <div className="flex items-center gap-2">
          <code className="min-w-0 flex-1 truncate">{address}</code>
          <CopyButton getText={() => address} label="Copy the address" />
          <Button size="small" onClick={() => setIsRenewing(true)}>Make new addresses</Button>
        </div>
      )}
      {address && <p className="text-soft">{`Enter it in the service's settings, where it asks for a webhook. Whoever knows it can send ${BrandConfig.assistantName} messages.`}</p>}
      <ConfirmDialog isOpen={isRenewing} onClose={() => setIsRenewing(false)} onConfirm={() => void renew()} title="Make new addresses?" confirmLabel="Make new ones"
        text="Services that use the old ones can't reach you until you give them the new ones." />
    </SettingsSection>
  );
}
