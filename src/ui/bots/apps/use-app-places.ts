/*
 * Finds out in which workspace an app keeps its data, whether its bot has any there yet, and where
 * else it has some. The bot is read from the app's address, and the workspace follows from that
 * address and the project on screen. The list of places comes from the bots' database and is
 * renewed as changes arrive there. Each other place is given a name to show and a way to open the
 * app in it.
 */
import { useEffect, useState } from "react";
import { appAddressOf, botIdInAddress, workspaceInAddress } from "#bots/apps/app-address.ts";
import { placesOf } from "#bots/apps/app-places.ts";
import { workspaceOf } from "#bots/apps/workspace-of.ts";
import { openBotDatabase } from "#bots/database/open-bot-database.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { shownProject } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

export interface AppPlace {
  /** Such as "without a project". */
  name: string;
  /** Shows the app as it is there. */
  open: () => Promise<void>;
}

/** Where an app keeps its data, and where else its bot keeps some. */
export function useAppPlaces(url: string): { workspaceId: string; isEmptyHere: boolean; others: AppPlace[] } {
  const botId = botIdInAddress(url);
  const workspaceId = useServiceState(shownProject, () => workspaceOf(botId, workspaceInAddress(url)));
  const projects = useServiceState(projectHub, (state) => state.projects);
  const [places, setPlaces] = useState<readonly string[]>([]);

  // The effect can end before the database is open. `stop` is null by then, and the late database
  // is left alone instead of being followed for good. Once it is followed, a change of another
  // bot, or in a place already known, is skipped; a change without a `botId` has the places read
  // anew.
  useEffect(() => {
    if (!botId) return;
    let stop: (() => void) | null = () => {};
    void openBotDatabase().then((database) => {
      if (!stop) return;
      let known = placesOf(database, botId);
      setPlaces(known);
      stop = database.subscribe((change) => {
        if ("botId" in change && (change.botId !== botId || known.includes(change.workspaceId))) return;
        known = placesOf(database, botId);
        setPlaces(known);
      });
    });
    return () => {
      stop?.();
      stop = null;
    };
  }, [botId, workspaceId]);

  // Data can outlast its project or belong to one this list doesn't have, so an id without a match
  // still gets a name.
  const nameOf = (id: string) => {
    if (id === "default") return "without a project";
    const project = projects.find((known) => known.id === id);
    return project ? `in "${project.name}"` : "in a project that isn’t here";
  };
  const open = async (id: string) => {
    // It brings the templates of all apps along.
    const [database, { findOwnPage }] = await Promise.all([openBotDatabase(), import("#bots/apps/own-page.ts")]);
    const title = findOwnPage(database, id, botId)?.title ?? "";
    sendWindowEvent("daravor-open-bot-app", { url: appAddressOf(botId, id), title });
  };
  // `places` starts empty, so `isEmptyHere` is also true until the database has been read for the
  // first time.
  return {
    workspaceId,
    isEmptyHere: !places.includes(workspaceId),
    others: places.filter((id) => id !== workspaceId).map((id) => ({ name: nameOf(id), open: () => open(id) })),
  };
}
