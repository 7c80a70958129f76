import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { getLocale } from "./ImageEditorLabels.ts";
import { ImageEditorPage } from "./page/ImageEditorPage.tsx";
import "./page/page.css";

// As the other windows: the page's own title is English.
document.title = "Orvella";
document.documentElement.lang = { en: "en", cn: "zh-CN", tw: "zh-TW" }[getLocale()];
document.body.addEventListener("contextmenu", (event) => event.preventDefault());

const root = document.getElementById("root");
// At once: the main process calls the page as soon as it has loaded.
if (root) flushSync(() => createRoot(root).render(<ImageEditorPage />));
