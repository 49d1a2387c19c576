/*
 * Describes the skill packs as plain data, with an icon, texts and a size for each, in a list that
 * holds a single pack for gaming.
 */
import { Gamepad2, type LucideIcon } from "lucide-react";

/**
 * Kept apart from the entry that uses it, so that other code can refer to this pack without
 * repeating the string.
 */
export const gamingPackId = "gaming_arpg_pack";

export interface SkillPack {
  id: string;
  icon: LucideIcon;
  title: string;
  category: string;
  estimatedSizeMb: number;
  licenseSummary: string;
  description: string;
  highlights: readonly string[];
  statusTag: string;
}

/** What the studio can do beyond its core. */
export const skillPackCatalogue: readonly SkillPack[] = [
  {
    id: gamingPackId,
    icon: Gamepad2,
    title: "Gaming & ARPG DPS Skill Pack",
    category: "Gaming",
    estimatedSizeMb: 0,
    licenseSummary: "Part of the studio",
    description: "Two bots for your evenings: one that compares gear and calls boss attacks, one that watches what others sell.",
    highlights: ["Gear calculator", "Boss timers", "Trade watch"],
    statusTag: "Ready",
  },
];
