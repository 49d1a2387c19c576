/*
 * Takes the first that is there: picture, icon, then initials. An empty string counts as absent,
 * since both checks go by truthiness.
 */
import { initialsOf, type BotDockEntry } from "./bot-dock-entry.ts";

/** Fills its place, which is round. */
export function BotFace({ bot: { name, icon, customAvatarUrl } }: { bot: Pick<BotDockEntry, "name" | "icon" | "customAvatarUrl"> }) {
  if (customAvatarUrl) return <img src={customAvatarUrl} alt="" className="size-full rounded-full object-cover" />;
  return icon || <span className="text-label font-semibold">{initialsOf(name)}</span>;
}
