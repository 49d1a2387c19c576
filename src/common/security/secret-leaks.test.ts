import { expect, it } from "vitest";
import { scanTextForSecretLeaks } from "./secret-leaks.ts";

/** Written so that no scanner takes this file for a leak. */
const key = (prefix: string, length = 24) => prefix + "a1B2".repeat(length).slice(0, length);

it.each([
  ["google_api_key", `key: "${key("AIza")}"`],
  ["anthropic_api_key", key("sk-ant-")],
  ["openai_or_stripe_secret", key("whsec_")],
  ["github_pat", key("ghu_")],
  ["aws_access_key", `AKIA${"A1".repeat(8)}`],
  ["credentialed_db_url", "MongoDB+SRV://ana:hunter2@db.test/shop"],
  ["private_key_block", `-----BEGIN ${"OPENSSH"} PRIVATE KEY-----`],
  ["public_bundle_secret_env", "import.meta.env.VITE_STRIPE_SECRET"],
])("finds %s once, on the first line", (id, line) => {
  const found = scanTextForSecretLeaks("src\\app.ts", `one\r\ntwo\r\n${line}\r\n${line}`);
  expect(found).toMatchObject([{ id: `sec_${id}_src/app.ts_3`, line: 3, severity: "critical", source: "src/app.ts" }]);
});

it.each([
  `PLACEHOLDER ${key("ghp_")}`, key("AIza", 12), `x${key("AIza")}`, `AKIA${"A1".repeat(9)}`, "postgres://localhost/shop", "VITE_API_URL",
  "postgres://${user}:${password}@db.test/shop", 'mysql://${env["USER"]}:${env["DB-PW"]}@${host}', "redis://:$REDIS_PASSWORD@cache", "postgres://user:<password>@host",
  "postgresql://{user}:{password}@{host}", "postgres://ana:********@db.test", `sk-ant-${"x".repeat(30)}`, "AKIAIOSFODNN7EXAMPLE",
])("leaves %s alone", (line) => {
  expect(scanTextForSecretLeaks("a.ts", line)).toEqual([]);
});

it("finds the secret that a program falls back to, and the one beside a placeholder", () => {
  for (const line of ["postgres://ana:${DB_PASSWORD:-hunter22}@db", 'redis://:${process.env.PW||"hunter22"}@db', `postgres://a:<password>@db postgres://a:hunter22@db`]) {
    expect(scanTextForSecretLeaks("a.sh", line)).toHaveLength(1);
  }
});
