export interface ContextMethods {
  /** What the model is told of the browser before every step. */
  getDynamicBrowserStateContext(options?: { isContinuationStep?: boolean; directorQaEnabled?: boolean; notes?: readonly string[] }): string;
  /** Opens or closes the visual developer tools; says which. */
  toggleDevToolsPanel(): Promise<string>;
}
