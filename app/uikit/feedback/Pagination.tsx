import ButtonBase from "@mui/material/ButtonBase";
import { styled } from "@mui/material/styles";
import { ChevronLeft, ChevronRight } from "lucide-react";
import { useState } from "react";
import { useText } from "../../texts/useText.ts";
import { pageEntries } from "./pageEntries.ts";

const Row = styled("div")({ display: "flex", gap: 4 });

const PageButton = styled(ButtonBase)(({ theme }) => ({
  minWidth: 32,
  height: 32,
  borderRadius: 6,
  color: theme.color.baseText,
  font: "inherit",
  "&:hover, &.Mui-focusVisible": { backgroundColor: theme.backgroundColor.chip },
  "&:disabled": { color: theme.color.circleButtonTextDisabled },
  "&[aria-current=true]": {
    color: theme.color.chipItemSelected,
    backgroundColor: theme.backgroundColor.chipItemSelected,
  },
}));

interface PaginationProps {
  count?: number;
  /** The current page, counted from 1. Without it the widget keeps its own. */
  index?: number;
  align?: "left" | "right";
  onChange?: (page: number) => void;
}

export function Pagination({ count = 1, index, align, onChange }: PaginationProps) {
  const text = useText();
  const [ownPage, setOwnPage] = useState(1);
  const current = index ?? ownPage;
  if (count <= 0) return null;

  const choose = (page: number) => {
    setOwnPage(page);
    onChange?.(page);
  };

  return (
    <Row style={{ justifyContent: align }}>
      <PageButton aria-label={text("pagination.previous")} disabled={current <= 1} onClick={() => choose(current - 1)}>
        <ChevronLeft size={16} />
      </PageButton>
      {pageEntries(current, count).map((page, place) => (
        <PageButton
          key={place}
          aria-current={page === current}
          disabled={page === current || page === "..."}
          onClick={() => page !== "..." && choose(page)}
        >
          {page}
        </PageButton>
      ))}
      <PageButton aria-label={text("pagination.next")} disabled={current >= count} onClick={() => choose(current + 1)}>
        <ChevronRight size={16} />
      </PageButton>
    </Row>
  );
}
