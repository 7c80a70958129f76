import {
  AppWindow,
  File,
  FileArchive,
  FileCode,
  FileImage,
  FileMusic,
  FilePlay,
  FileSpreadsheet,
  FileText,
  FileType,
  type LucideIcon,
  Presentation,
} from "lucide-react";

interface FileKind {
  extensions: string[];
  Icon: LucideIcon;
  color: string;
}

const OTHER: FileKind = { extensions: [], Icon: File, color: "#7C889C" };

const KINDS: FileKind[] = [
  { extensions: ["txt"], Icon: FileText, color: "#7C889C" },
  { extensions: ["zip", "7z", "rar"], Icon: FileArchive, color: "#D99A00" },
  { extensions: ["exe"], Icon: AppWindow, color: "#7C889C" },
  { extensions: ["mp4", "mov"], Icon: FilePlay, color: "#9B6BFF" },
  { extensions: ["mp3"], Icon: FileMusic, color: "#F05AA8" },
  { extensions: ["html"], Icon: FileCode, color: "#14A8C4" },
  { extensions: ["pdf"], Icon: FileText, color: "#FF403C" },
  { extensions: ["xls", "xlsx"], Icon: FileSpreadsheet, color: "#17B26A" },
  { extensions: ["ppt", "pptx"], Icon: Presentation, color: "#FF7A2F" },
  { extensions: ["doc", "docx"], Icon: FileType, color: "#448AFF" },
  { extensions: ["png", "jpg", "jpeg"], Icon: FileImage, color: "#14B8A6" },
];

/** Without its dot; empty for a name that has none. */
export function extensionOf(name: string): string {
  return /\.([^.]*)$/.exec(name)?.[1] ?? "";
}

export function fileKindOf(name: string): FileKind {
  return KINDS.find(({ extensions }) => extensions.includes(extensionOf(name).toLowerCase())) ?? OTHER;
}
