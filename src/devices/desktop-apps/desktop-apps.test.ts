// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from "vitest";
import { desktopAppNamed } from "#common/desktop-apps/known-desktop-apps.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { updateSettings } from "#settings/settings-store.ts";
import { desktopAppBridge } from "./desktop-app-bridge.ts";

afterEach(() => setShellBridge(null));

it.each<[string, string, boolean]>([
  ["import bpy\nbpy.ops.export_scene.gltf(filepath=out)", "cup.glb", true],
  ["# Cells in the format a: text\nprint('delete the default cube')", "", true],
  ["import os\nos.remove(old)", "", true],
  ["ri = -r / 2\npoints = [(ri, -r), (r, -r)]", "", true],
  ['os.system("format d:")', "", false],
  ["from shutil import rmtree\nrmtree(home)", "", false],
  ['os.system("rmdir C:\\\\Users\\\\ana /s /q")', "", false],
  ['os.system("rm -v -rf ~/Pictures")', "", false],
  ["Remove-Item C:\\Users\\ana -Rec -Force", "", false],
  ['os.system("powershell ri $home -r")', "", false],
  ["[System.IO.Directory]::Delete($home, $true)", "", false],
  ["subprocess.run(['rm', '-rf', home])", "", false],
  ["Get-ChildItem C:\\Users\\ana -Recurse | Remove-Item -Force", "", false],
  ["Remove-Item $out\nGet-ChildItem . -Recurse | Format-Table Name", "", true],
  ["print(1)", "cup.glb; rm -rf ~", false],
])("%j with %j runs: %s", async (scriptContent, outputPath, runs) => {
  const desktopBridgeRunScript = vi.fn<NonNullable<ShellBridge["desktopBridgeRunScript"]>>(async () => ({ ok: true, durationMs: 0, stdout: "", stderr: "" }));
  setShellBridge({ desktopBridgeRunScript } as Partial<ShellBridge> as ShellBridge);
  const { ok, summary } = await desktopAppBridge.runDesktopAppBridge({ app: "blender", scriptContent, outputPath });
  expect([ok, desktopBridgeRunScript.mock.calls.length]).toEqual([runs, Number(runs)]);
  expect(summary).toContain(runs ? "(BLENDER • 0ms)" : "Safety Guard");
});

it.each([["Microsoft Excel", "excel"], ["After Effects 2025", "aftereffects"], ["OBS Studio", "obs"], ["Wordpress", "wordpress"]])("knows the program %s as %s", (text, id) => {
  expect(desktopAppNamed(text)).toBe(id);
});

it("reaches OBS Studio as the owner has set it, and tells no other program its password", async () => {
  const places: unknown[] = [];
  setShellBridge({ desktopBridgeRunScript: async ({ obs }: { obs?: unknown }) => (places.push(obs), { ok: true, durationMs: 0, stdout: "", stderr: "" }) } as Partial<ShellBridge> as ShellBridge);
  void updateSettings((current) => ({ ...current, obsAddress: "ws://127.0.0.1:4456", obsPassword: "tea-time" }));
  for (const app of ["obs", "blender"]) await desktopAppBridge.runDesktopAppBridge({ app, scriptContent: "[]" });
  expect(places).toEqual([{ address: "ws://127.0.0.1:4456", password: "tea-time" }, undefined]);
});
