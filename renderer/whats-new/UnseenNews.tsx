import { api } from "../api";
import { useStore } from "../stores/store";
import { loadLate } from "../ui/load-late";
import { unseenNews } from "./news";

const WhatsNewModal = loadLate(() =>
  import("./WhatsNewModal").then((module) => module.WhatsNewModal),
);

/** Shows the news of this version until they are closed. That counts from then on. */
export function UnseenNews() {
  const news = useStore(unseenNews);
  if (!news) return null;
  const close = () => {
    unseenNews.setState(null);
    void api.updater.setLastSeenVersion(news.currentVersion).catch(() => {}); // they show once more
  };
  return <WhatsNewModal open {...news} onClose={close} />;
}
