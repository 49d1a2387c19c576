import { isConnectorConnected } from "./connections.ts";
import type { AppConnector } from "./connector-types.ts";
import { projectHub } from "#projects/hub/project-hub.ts";

/** Where an app that isn't connected here has its key: he has pasted one, and may not know that each project has its own. "" for nowhere. */
export function connectedElsewhere(connector: AppConnector): string {
  const names = projectHub.getState().projects.filter(({ id }) => isConnectorConnected(connector, id)).map(({ name }) => name);
  if (isConnectorConnected(connector, "default")) names.push("chats without a project");
  return names.join(" and ");
}
