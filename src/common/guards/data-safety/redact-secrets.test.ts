import { expect, it } from "vitest";
import { redactSecrets } from "./redact-secrets.ts";

const letters = "abcdefghijklmnopqrstuvwxyz0123456789";
const token = `eyJ${letters}.${letters}.${letters}`;

it.each<[unknown, string]>([
  [undefined, ""],
  [404, "404"],
  [`authorization: bearer  ${token}== and`, "authorization: bearer  [REDACTED] and"],
  [`sk-${letters} ghp_${letters} AIza${letters} risk-${letters}`, `[REDACTED_KEY] [REDACTED_KEY] [REDACTED_KEY] risk-${letters}`],
  [`sk-ant-api03-${letters} gsk_${letters}`, "[REDACTED_KEY] [REDACTED_KEY]"],
  [`sk-abc task-force x${token}.`, "sk-abc task-force x[REDACTED_JWT]."],
  [`eyJeyJ.${token}`, "eyJeyJ.[REDACTED_JWT]"],
  ["https://a.test/?API_KEY=s3&page=2&monkey=1&session=x y", "https://a.test/?API_KEY=[REDACTED]&page=2&monkey=1&session=[REDACTED] y"],
  ["postgres://shop:hunter2@db:5432/shop http://a.test:80/x@2", "postgres://shop:[REDACTED]@db:5432/shop http://a.test:80/x@2"],
  [`DB_PASSWORD="hunter2" {"apiKey": "hunter2","name":"Ann"} #access_token=hunter2&a=b`, `DB_PASSWORD="[REDACTED]" {"apiKey": "[REDACTED]","name":"Ann"} #access_token=[REDACTED]&a=b`],
  ["Authorization: Basic dXNlcjpwYXNz, X-Api-Key: 9f8a7b 401", "Authorization: Basic [REDACTED], X-Api-Key: [REDACTED] 401"],
  ["https://files.test/a.pdf?X-Amz-Signature=9f8a&page=2", "https://files.test/a.pdf?X-Amz-Signature=[REDACTED]&page=2"],
  ['{"password":"my own phrase","name":"Ann"} Cookie: sid=abc; auth=xyz', '{"password":"[REDACTED]","name":"Ann"} Cookie: [REDACTED]'],
  ["{ password: 'hunter2' } token: 9f8a, authorization: 9f8a, Password: must be longer", "{ password: '[REDACTED]' } token: [REDACTED], authorization: [REDACTED], Password: must be longer"],
  ["Our new cookie: oatmeal raisin. Secret: 2 eggs", "Our new cookie: oatmeal raisin. Secret: 2 eggs"],
  ["deploy --auth-token abc if (token=== next)", "deploy --auth-token [REDACTED] if (token=== next)"],
  ["Unexpected token: '}' in secretary=1", "Unexpected token: '}' in secretary=1"],
])("redacts %j", (text, redacted) => expect(redactSecrets(text)).toBe(redacted));

it("is done with a hostile text at once", () => {
  const start = process.cpuUsage();
  redactSecrets("eyJ".repeat(200_000));
  redactSecrets(`eyJ${"a".repeat(600_000)}`);
  redactSecrets("://".repeat(200_000) + "token".repeat(100_000));
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(1000);
});
