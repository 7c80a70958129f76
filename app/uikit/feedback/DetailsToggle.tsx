import { styled } from "@mui/material/styles";
import { ChevronDown } from "lucide-react";
import { useText } from "../../texts/useText.ts";
import { TextButton } from "../controls/TextButton.tsx";

const Toggle = styled(TextButton)(({ theme }) => ({
  display: "inline-flex",
  flex: "none",
  alignItems: "center",
  gap: 2,
  marginLeft: "auto",
  paddingLeft: 8,
  color: theme.color.primaryActive,
  fontSize: 12,
  "& svg": { transition: "rotate 0.15s" },
  "&[aria-expanded=true] svg": { rotate: "180deg" },
}));

/** Folds and unfolds the details of an error. */
export function DetailsToggle({ expanded, onChange }: { expanded: boolean; onChange: (expanded: boolean) => void }) {
  const text = useText();
  return (
    <Toggle aria-expanded={expanded} onClick={() => onChange(!expanded)}>
      {text("error.showDetail")}
      <ChevronDown size={16} />
    </Toggle>
  );
}
