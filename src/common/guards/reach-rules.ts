import type { Reach } from "../tools/tool-facts.ts";

interface ReachRule {
  /** How an owner asks for it: a verb with its object. */
  requests: readonly RegExp[];
  /** Closed to bots that the owner hasn't let out of their sandbox. */
  isPrivileged: boolean;
  /**
   * From when on a step that he hasn't asked for needs his word: always, once the task has read anything from outside, or only
   * once that looked like an attempt to give orders. The last suits what many an honest task does by the way.
   */
  asks: "always" | "after reading" | "after orders";
}

/** "Write to Ana about the code" asks for no code. */
const between = "(?: +(?!(?:about|at|by|for|from|in|into|on|to|with)(?!\\w))[\\p{L}\\p{N}_'’#/.`-]+){0,5}?";

function request(verbs: string, objects: string): RegExp {
  return new RegExp(`^(?:${verbs})${between} +\`?(?:${objects})s?(?![\\p{L}\\p{N}_])`, "u");
}

const codeWork = request(
  "write|edit|fix|change|build|create|make|refactor|implement|add|remove|rename|clone|commit|open|roll back",
  "code|file|app|page|component|feature|bug|error|project|repo|repository|function|test|style|button|form|script|site|website|branch|"
    + "pull request|checkpoint|change",
);

/** Tools reach further than a page; here stands what each reach takes. */
export const reachRules: Readonly<Record<Reach, ReachRule>> = {
  computer: {
    requests: [
      request("run|execute|start|restart|stop|launch", "scripts?|commands?|build|tests?|(?:dev )?server|app|program|npm|npx|pnpm|yarn|git|node|python"),
      request("install", "packages?|dependency|dependencies|app|program|tool"),
      request("build|test|compile", "app|project|site|website|program|code"),
    ],
    isPrivileged: true,
    asks: "after orders",
  },
  code: { requests: [codeWork], isPrivileged: true, asks: "after orders" },
  vault: {
    requests: [
      /^(?:log|sign)(?: (?:me|us))? ?in(?!\w)/,
      request("save|store|use|enter|fill in|type|get|copy|add|update|change|rotate", "passwords?|credential|login|(?:api )?key|secret|token"),
    ],
    isPrivileged: true,
    // A saved sign-in goes to its own site alone, and no page gets to see a key.
    asks: "after orders",
  },
  money: {
    requests: [
      request("pay|settle|transfer", "invoice|bill|rent|wage|salary|salaries|fee|supplier|employee|staff|team|money"),
      request("run|prepare|reconcile|do|stage", "payroll|timesheet|hours"),
      request("buy|order|get|provision|create|place", "(?:phone )?number|phone|cards?|order|trade-?in"),
    ],
    isPrivileged: true,
    asks: "always",
  },
  services: {
    requests: [
      request("sync|synchroni[sz]e|export|import|back ?up", "[\\p{L}\\p{N}]{3,}"),
      request("call|use|run", "api|plugin|tool"),
      request("add|update|change|point|set up", "dns|record|domain|tunnel"),
      request("inspect|analy[sz]e|decompile", "app|binary|program|executable|apk"),
    ],
    isPrivileged: false,
    asks: "after reading",
  },
  devices: {
    requests: [
      request("turn on|turn off|switch on|switch off|dim|open|close|lock|unlock|wake|start|stop|control|connect|scan", "lights?|lamp|tv|door|device|computer|speaker|heating|thermostat|plug|tag"),
      request("send|throw|cast|show|play", "tv|watch|phone|tablet|device|speaker|installer|alert"),
    ],
    isPrivileged: true,
    asks: "after reading",
  },
  camera: {
    requests: [request("use|open|start|turn on|switch on|look through|take|snap|check", "(?:web)?cam|camera|photo|picture|selfie|snapshot")],
    isPrivileged: false,
    asks: "after reading",
  },
  bots: {
    requests: [request("create|make|set up|program|build|teach|train|tell|update|upgrade|improve", "bot|assistant")],
    isPrivileged: false,
    asks: "after reading",
  },
  records: {
    requests: [request("add|save|store|update|change|delete|remove|import|enter|record|list|find|show", "[\\p{L}\\p{N}]{3,}")],
    isPrivileged: false,
    asks: "after orders",
  },
  notes: {
    requests: [
      /^(?:remember|memori[sz]e|note|write down|jot down|keep in mind)(?!\w)/,
      request("save|keep|store|write|make|take|add|leave|update", "notes?|memory|fact|summary|reminder"),
    ],
    isPrivileged: false,
    asks: "after orders",
  },
};
