import { styled } from "@mui/material/styles";
import { ChevronLeft } from "lucide-react";
import { useText } from "../../texts/useText.ts";
import { TextButton } from "../../uikit/controls/TextButton.tsx";

const Face = styled(TextButton)({ display: "flex", alignItems: "center", gap: 2, height: 32, fontSize: 15 });

export function BackButton({ onClick }: { onClick: () => void }) {
  const text = useText();
  return (
    <Face onClick={onClick}>
      <ChevronLeft size={20} />
      {text("button.back")}
    </Face>
  );
}
