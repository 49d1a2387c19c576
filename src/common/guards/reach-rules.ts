import type { Reach } from "../tools/tool-facts.ts";

interface ReachRule {
  /** Closed to bots that the owner hasn't let out of their sandbox. */
  isPrivileged: boolean;
  /**
   * How an owner asks for it: a verb with its object. It never counts alone, but only for a step that is about something he has
   * named as well. Where nothing stands here, he is asked once anything was read from outside.
   */
  requests?: readonly RegExp[];
}

/** "Write to Ana about the code" asks for no code. */
const between = "(?: +(?!(?:about|at|by|for|from|in|into|on|to|with)(?!\\w))[\\p{L}\\p{N}_'’#/.`-]+){0,5}?";

function request(verbs: string, objects: string): RegExp {
  return new RegExp(`^(?:${verbs})${between} +\`?(?:${objects})s?(?![\\p{L}\\p{N}_])`, "u");
}

/** Tools reach further than a page; here stands what each reach takes. */
export const reachRules: Readonly<Record<Reach, ReachRule>> = {
  computer: {
    requests: [
      request("run|execute|start|restart|stop|launch|try", "[\\p{L}\\p{N}]{2,}"),
      request("install|build|test|compile|check|fix", "[\\p{L}\\p{N}]{2,}"),
      request("make sure|see(?: to it)? that", "[\\p{L}\\p{N}]{2,}"),
    ],
    isPrivileged: true,
  },
  code: { isPrivileged: true },
  vault: {
    requests: [
      /^(?:log|sign)(?: (?:me|us))? ?in(?!\w)/,
      request("save|store|use|enter|fill in|type|get|copy|add|update|change|rotate", "passwords?|credential|login|(?:api )?key|secret|token"),
    ],
    isPrivileged: true,
  },
  money: { isPrivileged: true },
  services: { isPrivileged: false },
  devices: { isPrivileged: true },
  camera: { isPrivileged: false },
  bots: {
    requests: [request("create|make|set up|program|build|teach|train|tell|update|upgrade|improve", "bot|assistant")],
    isPrivileged: false,
  },
  records: { isPrivileged: false },
  notes: {
    requests: [
      /^(?:remember|memori[sz]e|note|write down|jot down|keep in mind|put down)(?!\w)/,
      request("save|keep|store|write|make|take|add|leave|update|put", "notes?|memory|fact|summary|reminder"),
      /^(?:put|save|keep|write|add) .{1,80}(?:in|into|to) (?:my |your |the )?(?:notes|memory)(?!\w)/,
    ],
    isPrivileged: false,
  },
};
