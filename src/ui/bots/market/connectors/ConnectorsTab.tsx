/*
 * Lists the outside apps, narrowed by kind and by search words, and opens a dialog for connecting
 * one or adding another. The catalogue and the connections live outside React and are read while
 * rendering, so after a change a dialog calls finish, which forces a new render and passes the
 * status on. The list, the labels and the open dialog then all follow from the same fresh reading.
 */
import { Plus } from "lucide-react";
import { useReducer, useState } from "react";
import { holdsWords } from "#common/text/holds-words.ts";
import { isConnectorConnected } from "#connectors/catalogue/connections.ts";
import { hasCalls, listConnectorsForHub } from "#connectors/catalogue/connector-catalog.ts";
import { hubCategories, type ConnectorHubEntry, type HubTabId } from "#connectors/catalogue/connector-types.ts";
import { workspaceOnScreen } from "#connectors/official-api/workspace.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { EmptyState } from "../../../kit/layout/EmptyState.tsx";
import { Tabs } from "../../../kit/layout/Tabs.tsx";
import { ConnectorDialog } from "./ConnectorDialog.tsx";
import { CustomConnectorDialog } from "./CustomConnectorDialog.tsx";

/** The outside apps and services that the agent may work with. */
export function ConnectorsTab({ onStatus }: { onStatus: (text: string) => void }) {
  const [category, setCategory] = useState<HubTabId>("all");
  const [wanted, setWanted] = useState("");
  // An id and not the entry itself, so that the open dialog gets the entry of the latest reading.
  const [openId, setOpenId] = useState("");
  const [isMaking, setIsMaking] = useState(false);
  // The count itself is never read. Raising it is what makes React render again, as no state here
  // changes when an app is connected.
  const [, showChanges] = useReducer((count: number) => count + 1, 0);
  const connectors = listConnectorsForHub();
  // Both filters must hold. The words are looked for in name, subtitle and description together,
  // so an app can be found by what it does.
  const shown = connectors.filter((connector) => isIn(connector, category) && holdsWords(`${connector.name} ${connector.grokSubtitle} ${connector.shortDescription}`, wanted));
  // Undefined while no entry has that id, and also once an app of the owner's own has been removed
  // from the catalogue; the dialog then goes by itself.
  const open = connectors.find(({ id }) => id === openId);

  // Shared by both dialogs. Without the forced render, a row could go on saying "Add" after its
  // app was connected.
  function finish(status: string) {
    showChanges();
    onStatus(status);
  }

  // The empty text tells two cases apart: nothing connected yet, with no search typed, and a
  // search or kind that has no match. Closing a dialog unmounts it, so a key typed but not saved
  // is dropped.
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <TextInput aria-label="Find an app" placeholder="Find an app" value={wanted} onChange={setWanted} className="min-w-40 flex-1" />
        <Button icon={Plus} onClick={() => setIsMaking(true)}>Another app</Button>
      </div>
      <Tabs label="Kinds of apps" tabs={hubCategories} current={category} onChange={setCategory}>
        {shown.length === 0 && <EmptyState icon={Plus}>{category === "connected" && !wanted ? "Nothing is connected so far." : "No app here is called so. Add it yourself."}</EmptyState>}
        <ul aria-label="Apps" className="grid gap-2 pt-3 grid-cols-[repeat(auto-fill,minmax(19rem,1fr))]">
          {shown.map((connector) => (
            <li key={connector.id} className="relative flex items-center gap-3 rounded-control border border-line bg-raised p-3 transition-colors hover:border-line-strong">
              <span aria-hidden className="w-6 shrink-0 text-center text-title">{connector.icon}</span>
              <div className="min-w-0 flex-1">
                <p className="truncate font-semibold">{connector.name}</p>
                <p className="truncate text-soft">{connector.grokSubtitle}</p>
              </div>
              {/* It takes the clicks of the whole row. */}
              <Button
                size="small"
                aria-label={`${connector.name}: ${stateOf(connector)}`}
                className="after:absolute after:inset-0 pointer-coarse:static"
                onClick={() => setOpenId(connector.id)}
              >
                {stateOf(connector)}
              </Button>
            </li>
          ))}
        </ul>
      </Tabs>
      {open && <ConnectorDialog connector={open} onChange={finish} onClose={() => setOpenId("")} />}
      {isMaking && <CustomConnectorDialog onMade={finish} onClose={() => setIsMaking(false)} />}
    </>
  );
}

/**
 * The tabs mix three kinds of question: "connected" asks for the present state, "flagship" for the
 * tier, and the rest, "all" aside, for the category. A connected flagship app is therefore found
 * under all, connected, flagship and its own category.
 */
function isIn(connector: ConnectorHubEntry, category: HubTabId): boolean {
  if (category === "connected") return isConnectorConnected(connector, workspaceOnScreen());
  return category === "all" || (category === "flagship" ? connector.tier === "flagship" : connector.category === category);
}

/**
 * The label depends on the workspace on screen. An app with direct calls reads "✓ Connected"
 * there, one that the agent uses through its pages "✓ On its website", and both read "Add" in a
 * project where they aren't connected.
 */
function stateOf(connector: ConnectorHubEntry): string {
  if (!isConnectorConnected(connector, workspaceOnScreen())) return "Add";
  return hasCalls(connector) ? "✓ Connected" : "✓ On its website";
}
