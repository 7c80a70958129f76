import { styled } from "@mui/material/styles";
import { Loading } from "../controls/Loading.tsx";

const Box = styled("span")({ display: "inline-grid", flex: "none", placeItems: "center", width: 24, height: 24 });

/** A small spinner that takes the place of an icon. */
export function LoadingSpinner() {
  return (
    <Box>
      <Loading size={16} />
    </Box>
  );
}
