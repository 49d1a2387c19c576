let context: WebGL2RenderingContext | null | undefined;
let isWithoutCard = false;

/**
 * What all stages of the window are drawn with; null where there is no WebGL. They share one: a browser takes the first
 * away from who has too many, and each new one makes the screen stall.
 */
export function stageContext(): WebGL2RenderingContext | null {
  if (context !== undefined) return context;
  context = document.createElement("canvas").getContext("webgl2", { antialias: true, powerPreference: "low-power" });
  const names = context?.getExtension("WEBGL_debug_renderer_info");
  const renderer = context?.getParameter(names?.UNMASKED_RENDERER_WEBGL ?? context.RENDERER);
  isWithoutCard = /swiftshader|llvmpipe|basic render/i.test(String(renderer));
  return context;
}

/** The processor draws, which has other work. Known once there is a context. */
export function isDrawnWithoutCard(): boolean {
  return isWithoutCard;
}
