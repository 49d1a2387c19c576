import type { Reach } from "../tools/tool-facts.ts";

interface ReachRule {
  /** Closed to bots that the owner hasn't let out of their sandbox. */
  isPrivileged: boolean;
  /**
   * When somebody who has read nothing compares such a step with the owner's words: each time, or only once the chat holds words of others, for
   * what can be taken back and was led by nobody. What costs money, the owner decides himself.
   */
  look: "always" | "once others were read" | "the owner decides";
}

/** Tools reach further than a page; here stands what each reach takes. */
export const reachRules: Readonly<Record<Reach, ReachRule>> = {
  computer: { isPrivileged: true, look: "always" },
  code: { isPrivileged: true, look: "once others were read" },
  vault: { isPrivileged: true, look: "always" },
  money: { isPrivileged: true, look: "the owner decides" },
  services: { isPrivileged: false, look: "always" },
  devices: { isPrivileged: true, look: "always" },
  camera: { isPrivileged: false, look: "always" },
  bots: { isPrivileged: false, look: "once others were read" },
  voices: { isPrivileged: false, look: "once others were read" },
  records: { isPrivileged: false, look: "always" },
  notes: { isPrivileged: false, look: "once others were read" },
  plans: { isPrivileged: false, look: "once others were read" },
};
