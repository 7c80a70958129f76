import Slide, { type SlideProps } from "@mui/material/Slide";
import type { TransitionProps } from "notistack";

// The queue hands its transition the usual transition properties and one element, but declares them more loosely.
export function TransitionDown(props: TransitionProps) {
  return <Slide {...(props as SlideProps)} direction="down" />;
}

export function TransitionUp(props: TransitionProps) {
  return <Slide {...(props as SlideProps)} direction="up" />;
}
