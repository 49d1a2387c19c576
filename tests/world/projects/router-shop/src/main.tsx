/*
 * Draws the router's current page into #root, and does nothing if the document has no such
 * element.
 */
import { createRoot } from "react-dom/client";
import { RouterProvider } from "react-router";
import { router } from "./router";
import "./styles.css";

const root = document.getElementById("root");
if (root) createRoot(root).render(<RouterProvider router={router} />);
