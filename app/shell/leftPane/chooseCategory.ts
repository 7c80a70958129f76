import type { AppStore } from "../../store/AppStore.ts";
import type { CategoryItem } from "../../store/categoryItem.ts";
import { PaneType, toggleActivePane } from "../../store/eventBus.ts";

/** The user's choice in the left pane: a phone turns to the list once it is there. */
export function chooseCategory(store: AppStore, item: CategoryItem): void {
  void store.category.setSelectedCategoryItem(item).then(() => toggleActivePane(PaneType.NODE_LIST));
}
