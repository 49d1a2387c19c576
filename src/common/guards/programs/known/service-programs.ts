import type { ProgramRow } from "./program-facts.ts";

/** What works with servers, databases and accounts. Of most of them it is only known by which words they tell something. */
export const servicePrograms: readonly ProgramRow[] = [
  ["curl", { runsOnlyNamed: true, startsNothing: true, brings: "fetched files" }],
  ["wget", { runsOnlyNamed: true, brings: "fetched files" }],
  ["aria2c invoke-restmethod invoke-webrequest irm iwr", { brings: "fetched files" }],

  ["duckdb mariadb mongosh mysql", { followsText: true }],
  ["psql", { followsText: true }, { asks: /^(?:[\w=.-]+ )*-c \\(?:conninfo|d|dt|l)$/ }],
  ["redis-cli", { followsText: true }, { asks: /^(?:--scan|dbsize|info|(?:exists|get|hgetall|llen|ttl|type) \S+)$/i }],
  ["sqlite3", { followsText: true }, { asks: /^-readonly -safe (?!\S*(?:\/\.|Library|AppData))[~\w][\w./-]* (?:select |\.schema|\.tables)/i, rehearsed: true }],

  ["ssh", {}, { asks: /^-G [\w@][\w@.-]*$/ }],
  ["gcalcli", {}, { asks: /^(?:agenda|calm|calw|list|search)(?= |$)/ }],
  ["gh", { runsOnlyNamed: true, startsNothing: true }, { asks: /^(?:issue|label|mr|pr|release|repo|run|workflow) (?:diff|list|status|view)(?= |$)/ }],
  ["glab", {}, { asks: /^(?:issue|label|mr|pr|release|repo|run|workflow) (?:diff|list|status|view)(?= |$)/ }],
  ["aws", {}, { asks: /^(?:configure list|s3 ls|sts get-caller-identity|[a-z0-9-]+ (?:describe|list)-[a-z-]+)(?= |$)/ }],
  ["az", {}, { asks: /^(?:account show|[a-z-]+(?: [a-z-]+)? list)(?= |$)/ }],
  ["fly flyctl", {}, { asks: /^(?:status|apps list|auth whoami)(?= |$)/ }],
  ["gcloud", {}, { asks: /^(?:config list|[a-z-]+(?: [a-z-]+){0,2} list)(?= |$)/ }],
  ["helm", {}, { asks: /^(?:history|list|status)(?= |$)/ }],
  ["heroku", {}, { asks: /^(?:apps|apps:info|auth:whoami|domains|ps|releases)(?= |$)/ }],
  ["himalaya", {}, { asks: /^(?:account|envelope|folder) list(?= |$)/ }],
  ["kubectl", {}, { asks: /^(?:cluster-info$|config (?:current-context|get-contexts)$|get (?:all|deployments?|ingress|jobs?|namespaces?|nodes?|pods?|pvc?|services?)(?= |$))/ }],
  ["netlify vercel", {}, { asks: /^(?:list|ls|status|whoami)(?= |$)/ }],
  ["rclone", {}, { asks: /^(?:about|config redacted|listremotes|ls|lsd|lsf|lsl|size)(?= |$)/ }],
  ["stripe", {}, { asks: /^[a-z_]+ (?:list|retrieve)(?= |$)/ }],
  ["terraform tofu", {}, { asks: /^(?:plan|show|state list)(?= |$)/, heedsFolder: true }],
  ["wp", {}, { asks: /^[a-z-]+ (?:get|list)(?= |$)/, heedsFolder: true }],
];
