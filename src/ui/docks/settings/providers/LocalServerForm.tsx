import { localModelHost } from "#models/local/local-model-host.ts";
import { isOnThisMachine, ollamaAddressOf } from "#models/local/ollama-server.ts";
import { isLocalOnly } from "#settings/chosen-model.ts";
import { ProviderCatalog } from "#settings/provider-catalog.ts";
import { currentSettings } from "#settings/settings-store.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { scanLocalModelServer } from "../local-brain/scan-model-server.ts";
import { showSettingsTab } from "../settings-view.ts";
import { AddressField } from "./AddressField.tsx";
import { ConnectionTestNote } from "./ConnectionTestNote.tsx";
import { ModelField } from "./ModelField.tsx";
import { answerWith } from "./provider-changes.ts";
import { useConnectionTest } from "./use-connection-test.ts";

const provider = ProviderCatalog.local;

/** For a model server of the owner's. Models themselves are installed on a tab of their own. */
export function LocalServerForm() {
  const { address, isActive, hasTeacher } = useServiceState(currentSettings, (settings) => ({
    address: settings.providers.local.baseUrl,
    isActive: settings.activeProvider === "local",
    hasTeacher: settings.cloudTeacherOnHiveMiss === true && !isLocalOnly(settings),
  }));
  const isMissing = useServiceState(localModelHost, ({ ollamaOnline, ollamaEndpoint }) =>
    !ollamaOnline && ollamaAddressOf(address) === ollamaEndpoint);
  const isPrivate = isActive && !hasTeacher && isOnThisMachine(ollamaAddressOf(address));
  const { state, test } = useConnectionTest();

  async function connect() {
    const result = await test("local");
    if (!result?.success || isActive) return;
    // Another server may have a model of the same name.
    await scanLocalModelServer();
    void answerWith("local");
  }

  return (
    <>
      {isMissing ? (
        <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
          <p className="min-w-60 flex-1 text-soft">No model server answers here yet. Set one up, or give the address of your own.</p>
          <Button kind="primary" onClick={() => showSettingsTab("local_brain")}>
            Set up a local model
          </Button>
        </div>
      ) : (
        isPrivate && <p className="text-soft">Nothing you write leaves this computer for a model.</p>
      )}
      <ModelField provider={provider} />
      <AddressField provider={provider} label="Address" hint="Of Ollama, or of any model server that speaks OpenAI's protocol." />
      <div className="flex flex-wrap items-start gap-3">
        <Button isBusy={state.loading} onClick={() => void connect()}>
          {isActive ? "Test" : "Test and use"}
        </Button>
        <div className="min-w-0 flex-1 self-center">
          <ConnectionTestNote state={state} />
        </div>
      </div>
    </>
  );
}
