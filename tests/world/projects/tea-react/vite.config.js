/*
 * Has Vite compile the JSX of the React pages.
 */
import react from "@vitejs/plugin-react";

export default { plugins: [react()] };
