import { matchSorter } from "match-sorter";
import { useState } from "react";
import type { MemberEntity } from "../../../sdk/index.ts";
import { useText } from "../../texts/useText.ts";
import { SearchBox } from "../../uikit/inputs/SearchBox.tsx";

/** A search field, and the members that it leaves. The result stays while the user works on its rows. */
export function useMemberSearch(members: MemberEntity[]) {
  const text = useText();
  const [query, setQuery] = useState("");
  return {
    shown: query ? matchSorter(members, query, { keys: ["name"] }) : members,
    field: (
      <SearchBox
        showPlaceholderAlways
        style={{ margin: "4px 0 8px" }}
        placeholder={text("note.searchMemberPlaceholder")}
        onChange={({ target }) => setQuery(target.value)}
        onExitSearch={() => setQuery("")}
      />
    ),
    /** For when the field leaves the page, which empties it. */
    reset: () => setQuery(""),
  };
}
