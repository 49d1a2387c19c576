import { mkdirSync, mkdtempSync, realpathSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import type { PageWindow } from "../operations/operation-family.ts";
import { coderFamily } from "../coder/coder-family.ts";
import { RunningPrograms } from "../programs/running-programs.ts";
import { openDatabase } from "../data/database.ts";
import { projectFileFamily } from "../projects/project-file-family.ts";
import { KnownSecrets } from "./known-secrets.ts";
import { OwnersSecrets, withoutSecretsInOutput } from "./owners-secrets.ts";
import { PrintedSecrets } from "./printed-secrets.ts";

const key = "sk_live_aB3dE5gH7jK9mN1pQ3sT5vW7";
const odd = 'ti"n & drüm/7';
const keyLines = ["b3BlbnNzaC1rZXktdjEAAAAABG5vbmUAAAAEbm9uZQ", "QyNTUxOQAAACBk7c1pQ3sT5vW7yZ9bC1aB3dE5gH7j"];
const path = realpathSync(mkdtempSync(join(tmpdir(), "daravor-secrets-")));
const programs = new RunningPrograms(join(path, "running"));
let print: (command: string) => Promise<string>;

beforeAll(async () => {
  vi.stubEnv("HOME", join(path, "home"));
  vi.stubEnv("SHOP_TOKEN", "from-outside-4711");
  const data = { path, database: openDatabase(":memory:").database };
  const created = await projectFileFamily(data)().projectsCreate({ name: "tea" });
  const project = created.ok ? created.project.path : "";
  const files = {
    [join(project, "apps/shop/.env")]: `PORT=3000\nSTRIPE_KEY=${key}\nDB_PASSWORD=tulips # old\nSMTP_PASSWORD='${odd}'\nDATABASE_URL=postgres://ann:garden99@db.test/tea\nTOKEN_PATH=/var/run/token`,
    [join(project, ".env.example")]: "API_TOKEN=your-token-2024",
    [join(project, "compose.yml")]: "db:\n  POSTGRES_PASSWORD: mossy-44-stone\n  POSTGRES_USER: ann\n",
    [join(project, ".git/config")]: "url = https://ann:let-me-push-77@git.test/tea.git\n",
    [join(project, "src/pay.js")]: `const stripe = "${key.replace("3", "8")}"`,
    [join(project, "app/db.js")]: 'const password = "teatime-4711";\nconnect("ann", password);',
    [join(project, ".npmrc")]: "save-exact=true\n//registry.test/:_authToken=npm_Ab12Cd34Ef56",
    [join(project, "package.json")]: '{"scripts": {"test": "node tests/logins.js"}}',
    [join(project, "tests/logins.js")]: 'const rows = require("fs").readFileSync("lists/logins.csv", "utf8").split("\\n");\nfor (const row of rows) console.log(row.split(",").reverse().join(" "));',
    [join(project, "lists/logins.csv")]: "site,password\nmail,sunflower\noak,pinetree\npinetree,mossy",
    [join(path, "home/.ssh/id_rsa")]: `-----BEGIN OPENSSH PRIVATE KEY-----\n${keyLines.join("\n")}\n-----END OPENSSH PRIVATE KEY-----\n`,
  };
  for (const [file, text] of Object.entries(files)) {
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text);
  }
  const vault = new KnownSecrets();
  vault.add("vault-secret-9");
  const family = withoutSecretsInOutput(coderFamily(data, programs), new OwnersSecrets(new PrintedSecrets(vault), () => [project]));
  const { coderRunScript } = family({ onClosed: () => () => {} } as Partial<PageWindow> as PageWindow);
  print = async (command) => {
    const run = await coderRunScript?.({ command, cwd: project });
    return `${run?.stdout}${run?.stderr}`.trim();
  };
});

afterAll(async () => {
  await programs.close();
  vi.unstubAllEnvs();
  rmSync(path, { recursive: true });
});

const nodePrints = (expression: string) => `node -e 'const text = require("fs").readFileSync("apps/shop/.env", "utf8"); const key = /STRIPE_KEY=(.*)/.exec(text)[1]; const odd = /SMTP_PASSWORD=.(.*)./.exec(text)[1]; console.log(${expression})'`;

test.each([
  ["sed -n 1,20p apps/shop/.env", "PORT=3000\nSTRIPE_KEY=•••\nDB_PASSWORD=••• # old\nSMTP_PASSWORD='•••'\nDATABASE_URL=postgres://ann:•••@db.test/tea\nTOKEN_PATH=/var/run/token"],
  ["env | sort | grep SHOP", "SHOP_TOKEN=•••"],
  ["cat .npmrc", "save-exact=true\n//registry.test/:_authToken=•••"],
  ["cat compose.yml | sed s/POSTGRES_PASSWORD// && cat .git/config src/pay.js", 'db:\n  : •••\n  POSTGRES_USER: ann\nurl = https://ann:•••@git.test/tea.git\nconst stripe = "•••"'],
  ["sort app/db.js", 'connect("ann", password);\nconst password = "•••";'],
  ["grep -rn const app", 'app/db.js:1:const password = "•••";\n\n[Hidden files and keys were left out.]'],
  ["cat ~/.ssh/id_rsa", "-----BEGIN OPENSSH PRIVATE KEY-----\n•••\n•••\n-----END OPENSSH PRIVATE KEY-----"],
  ["tail -2 ~/.ssh/id_rsa | cut -c5-40", "•••\n-END OPENSSH PRIVATE KEY-----"],
  ["grep STRIPE apps/shop/.env | cut -c12-27; echo; grep STRIPE apps/shop/.env | cut -c28-", "sk•••"],
  ["grep STRIPE apps/shop/.env | cut -d= -f2 | fold -w 5", "sk•••"],
  ["grep STRIPE apps/shop/.env | cut -d= -f2 | base64 -w 0", "•••cK"],
  [nodePrints("JSON.stringify({ key, odd, DB_PASSWORD: \"tulips\" })"), '{"key":"•••","odd":"•••","DB_PASSWORD":"•••"}'],
  [nodePrints("new URLSearchParams({ odd }) + \" \" + encodeURIComponent(odd).toLowerCase()"), "odd=••• •••"],
  ["KEY=new-secret-77; echo \"MAIL_SECRET=$KEY\" > .env; echo $KEY vault-secret-9", "••• •••"],
  ["mkdir -p apps/new && echo API_TOKEN=fresh-token-78 > apps/new/.env; cat apps/new/.env", "API_TOKEN=•••"],
  ["rm -r apps/new && mkdir apps/new && echo API_TOKEN=later-token-79 > apps/new/.env; cat apps/new/.env", "API_TOKEN=•••"],
  // What also stands there as something else tells nothing.
  ["npm test --silent", "password site\n••• mail\npinetree oak\n••• pinetree"],
  ["echo Planted tulips in the garden, your-token-2024, port 3000 of db.test; cat apps/shop/.env | wc -l", "Planted tulips in the garden, your-token-2024, port 3000 of db.test\n5"],
])("%s", async (command, shown) => expect(await print(command)).toBe(shown));

test("reads them again after a fault of the disk", async () => {
  const listFolders = vi.fn((): string[] => []).mockImplementationOnce(() => {
    throw new Error("disk I/O error");
  });
  const secrets = new OwnersSecrets(new PrintedSecrets(new KnownSecrets()), listFolders);
  await expect(secrets.hide("SHOP_TOKEN=from-outside-4711")).rejects.toThrow("disk I/O error");
  expect(await secrets.hide("SHOP_TOKEN=from-outside-4711")).toBe("SHOP_TOKEN=•••");
});
