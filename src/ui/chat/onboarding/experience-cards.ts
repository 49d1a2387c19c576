/*
 * Holds the cards that the onboarding offers, as plain data. Pinning one records its id in the
 * answers, from which the settings, the follow-up questions and the starter bots are later
 * derived.
 */
import { Code, Gamepad2, Globe, Wrench, type LucideIcon } from "lucide-react";

export interface ExperienceCard {
  /**
   * Compared by equality with the pinned ids, so it has to be unique among the cards.
   */
  id: string;
  icon: LucideIcon;
  title: string;
  description: string;
  /** The bots that it puts on the rail. */
  botIds: readonly string[];
}

/**
 * These ids have constants because other modules branch on them. "everyday_web" is written out
 * again in `firstAnswers`, and has to change in both places.
 */
export const businessCardId = "business_field_service";
export const softwareCardId = "software_engineering";
export const gamingCardId = "gaming";

/** What the studio is used for. */
export const experienceCards: readonly ExperienceCard[] = [
  {
    id: "everyday_web",
    icon: Globe,
    title: "Everyday work on the web",
    description: "Research, forms, accounts and errands in the browser.",
    botIds: ["vyra_cofounder"],
  },
  {
    id: softwareCardId,
    icon: Code,
    title: "Software",
    description: "Writing code, testing it in a real browser and mending it.",
    botIds: ["official-autonomous-playwright-qa-tester"],
  },
  {
    id: businessCardId,
    icon: Wrench,
    title: "A field service business",
    description: "Quotes from photos and notes, customers and jobs.",
    botIds: ["official-field-service-estimator"],
  },
  {
    id: gamingCardId,
    icon: Gamepad2,
    title: "Games",
    description: "Comparing gear, boss attacks called in time, and trades.",
    // They come with its skill pack.
    botIds: [],
  },
];
