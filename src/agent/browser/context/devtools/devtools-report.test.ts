import { expect, it } from "vitest";
import type { DevToolsDiagnostic } from "./page-diagnostic.ts";
import { formatDevToolsDiagnosticReport } from "./devtools-report.ts";

const page = { exceptions: [], consoleLogs: [], slowResources: [], brokenImages: [], localKeys: [], sessionKeys: [] };

it.each([
  ["/api/orders-of-all-customers-2024", "/api/orders-of-all-customers-2024"],
  ["/api/getCustomerOrdersByRegion2", "/api/getCustomerOrdersByRegion2"],
  ["/v2/quarterly_revenue_report_q3?page=2", "/v2/quarterly_revenue_report_q3?page=…"],
  ["/reset/k3J9xQ0pLm2Zt8Vw5Rb1", "/reset/…"],
  ["/reset/kJhGfDsApOiUyTrEwQmNbV1", "/reset/…"],
  ["/join/550e8400-e29b-41d4-a716-446655440000", "/join/…"],
  ["/join/9f8e7d6c5b4a39281706f5e4", "/join/…"],
])("of the failed address %s shows %s", (path, shown) => {
  const call = { method: "GET", url: `https://shop.test${path}`, status: 404, ok: false, error: "", durationMs: 5 };
  const report = formatDevToolsDiagnosticReport({ ...page, networkCalls: [call] } as unknown as DevToolsDiagnostic, []);
  expect(report).toContain(`[GET] https://shop.test${shown} -> HTTP 404`);
});

it("shows no password or login that the page has logged", () => {
  const report = formatDevToolsDiagnosticReport({ ...page, networkCalls: [] } as unknown as DevToolsDiagnostic, [
    '401 {"authorization": "Bearer 9f8a7b6c"}', 'sent {"password":"my own phrase"}',
  ]);
  expect(report).toContain('401 {"authorization": "Bearer [REDACTED]"}\nsent {"password":"[REDACTED]"}');
});
