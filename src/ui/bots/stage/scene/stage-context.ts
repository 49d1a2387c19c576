let context: WebGL2RenderingContext | null | undefined;

/**
 * What all stages of the window are drawn with; null where there is no WebGL. They share one: a browser takes the first
 * away from who has too many, and each new one makes the screen stall.
 */
export function stageContext(): WebGL2RenderingContext | null {
  if (context === undefined) context = document.createElement("canvas").getContext("webgl2", { antialias: true, powerPreference: "low-power" });
  return context;
}

/** The processor draws, which has other work. */
export function isDrawnWithoutCard(): boolean {
  const names = context?.getExtension("WEBGL_debug_renderer_info");
  const renderer = context?.getParameter(names?.UNMASKED_RENDERER_WEBGL ?? context.RENDERER);
  return /swiftshader|llvmpipe|basic render/i.test(String(renderer));
}
