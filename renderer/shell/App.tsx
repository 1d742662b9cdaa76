import { FirstPage } from "./FirstPage";
import { useThemeManager } from "./useThemeManager";
import { APP_VERSION } from "./version";

/** The window's root. It owns what the whole window shares, and only wires: the work lives next door. */
export function App() {
  // What the window starts, in this order. React runs the effects of one component in the order of
  // its hooks, so the requests to the back end leave in this order too. A new step takes its place:
  //  1. the settings and the theme
  //  2. the recent studies
  //  3. changed files, navigation and graph focus, as the back end reports them
  //  4. the link index
  //  5. the Bible's book table
  //  6. menu commands
  //  7. updates of the program
  //  8. what is new in this version
  //  9. slash commands and texts from the assistant
  // 10. keyboard shortcuts, and the last words before the window goes
  const { toggleTheme } = useThemeManager();

  return <FirstPage version={APP_VERSION} onToggleTheme={toggleTheme} />;
}
