// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from "vitest";
import { runServices, type Service } from "./run-services.ts";

let told: string[] = [];
afterEach(() => void (told = []));

function service(name: string, windows: Service["windows"]): Service {
  const start = () => {
    told.push(name);
    return () => void told.push(`no ${name}`);
  };
  return { name, start, windows };
}

const failing: Service = { name: "failing", start: () => { throw new Error("It fails."); }, windows: "all" };
const endless: Service = { name: "endless", start: () => () => { throw new Error("It goes on."); }, windows: "all" };

it.each([
  ["/", ["bots", "tabs", "backups"]],
  ["/?popout=system", ["bots"]],
])("starts what the window %s needs, whatever fails, and ends it in reverse", async (address, started) => {
  history.replaceState(null, "", address);
  const complain = vi.spyOn(console, "error").mockImplementation(() => {});
  const end = runServices([failing, service("bots", "all"), service("tabs", "studio"), endless, service("backups", "main")]);
  await vi.waitFor(() => expect(told).toEqual(started));
  expect(complain).toHaveBeenCalledWith(expect.stringContaining('"failing" could not start'), expect.any(Error));
  end();
  end();
  expect(told).toEqual([...started, ...started.toReversed().map((name) => `no ${name}`)]);
});

it("ends with the window, but not when the browser only lays the page aside", () => {
  runServices([service("bots", "all")]);
  const leave = (persisted: boolean) => dispatchEvent(Object.assign(new Event("pagehide"), { persisted }));
  leave(true);
  expect(told).toEqual(["bots"]);
  leave(false);
  expect(told).toEqual(["bots", "no bots"]);
});
