import type { DockedWebviewElement } from "#platform/docked-webview/docked-webview-element.ts";
import type { ArgsOf, FunctionName, ValueOf } from "../../in-page/call-function.ts";
import type { FrameWay } from "../snapshot/snapshot-contract.ts";
import { callInTab } from "./call-in-tab.ts";

const deepestFrame = 3;

interface FrameAnswer<Value> {
  frame: FrameWay;
  value: Value;
}

/** Runs a function in a page, and in all frames that its last reading has found. Leaves out those that give no answer. */
export async function callInFrames<Name extends FunctionName>(
  page: DockedWebviewElement | number, name: Name, args: ArgsOf<Name>, timeoutMs: number, frame: FrameWay = [],
): Promise<FrameAnswer<ValueOf<Name>>[]> {
  const [answer, frames] = await Promise.all([callInTab(page, name, args, timeoutMs, frame), callInTab(page, "countFrames", [], timeoutMs, frame)]);
  const count = frame.length < deepestFrame && frames.ok ? (frames.value ?? 0) : 0;
  const inner = await Promise.all(Array.from({ length: count }, (_, place) => callInFrames(page, name, args, timeoutMs, [...frame, place])));
  return [...(answer.ok ? [{ frame, value: answer.value as ValueOf<Name> }] : []), ...inner.flat()];
}
