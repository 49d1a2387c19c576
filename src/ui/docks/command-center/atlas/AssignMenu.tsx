/*
 * Offers the dock's bots in a menu under a button that names whoever has the node now. Picking a
 * bot builds a card like a dropped one and leaves the assigning to `onAssign`, while taking the
 * node away is done right here through `unassignSection`.
 */
import { UserMinus, UserPlus } from "lucide-react";
import { appAtlas } from "#workbench/atlas/app-atlas.ts";
import type { DroppedAtlasCard } from "#workbench/atlas/atlas-drop.ts";
import type { AtlasNode } from "#workbench/atlas/atlas-types.ts";
import { findAssignment } from "#workbench/atlas/atlas-views.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { Menu } from "../../../kit/overlays/Menu.tsx";
import { useDockEntries } from "../bots/use-dock-entries.ts";
import { unassignSection, type AssignableBot } from "./assign-section.ts";
import type { Notices } from "./Notice.tsx";

interface AssignMenuProps {
  cwd: string;
  node: AtlasNode;
  /**
   * Used only for taking a section away; assigning reports wherever `onAssign` does.
   */
  notices: Notices;
  onAssign: (bot: AssignableBot, card: DroppedAtlasCard) => void;
}

/** Does by keyboard and touch what dragging a card onto a bot does. */
export function AssignMenu({ cwd, node, notices, onAssign }: AssignMenuProps) {
  const bots = useDockEntries();
  // Read from the atlas service, so the button changes once the assignments there do. With no
  // assignment no bot is checked and the entry for taking it away is left out.
  const assignment = useServiceState(appAtlas, ({ assignments }) => findAssignment(node, assignments));
  return (
    <Menu
      trigger={<Button size="small" icon={UserPlus}>{assignment ? assignment.botName : "Assign to…"}</Button>}
      entries={[
        { heading: `Who works on ${node.title}?` },
        ...bots.map((bot) => ({
          label: bot.name,
          isChecked: bot.id === assignment?.botId,
          // Carries id, title and route, so the receiver needs no lookup of the node.
          onSelect: () => onAssign(bot, { sectionId: node.id, sectionTitle: node.title, route: node.route }),
        })),
        ...(assignment
          ? ["line" as const, { label: `Take it from ${assignment.botName}`, icon: UserMinus, onSelect: () => void notices.run(() => unassignSection(cwd, assignment)) }]
          : []),
      ]}
    />
  );
}
