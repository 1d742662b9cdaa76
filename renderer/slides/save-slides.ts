import { basename } from "../../shared/paths";
import { api } from "../api";
import { errorText } from "../ui/error-text";
import { pushToast } from "../ui/toasts";
import type { Slide } from "./slides";

/** Asks where the slides go as a PowerPoint file. A failure names the context on the console. */
export async function saveSlides(
  slides: readonly Slide[],
  name: string,
  context: string,
): Promise<void> {
  try {
    const { slidesToPptxBytes } = await import("./slides-export"); // with its large library
    const path = await api.study.saveBytesDialog({
      bytes: await slidesToPptxBytes(slides, name),
      defaultFileName: `${name}.pptx`,
      title: "Export slides",
      filters: [{ name: "PowerPoint Presentation", extensions: ["pptx"] }],
    });
    if (path) pushToast({ kind: "success", message: `Saved ${basename(path)}` });
  } catch (error) {
    console.error(`[${context}]`, error);
    pushToast({ kind: "error", message: `Export failed: ${errorText(error)}` });
  }
}
