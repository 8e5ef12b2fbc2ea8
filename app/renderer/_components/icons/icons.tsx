/*
 * Gives lucide drawings names of their own by wrapping them in `Icon`. Each component passes its
 * drawing as `of` and then spreads the caller's props, so these win over values set before them.
 * The icon gallery imports this whole module as a map, so a new export appears there by itself and
 * has to be a component that renders without props.
 */
import {
  ArrowDownToLine,
  ArrowUpFromLine,
  ArrowUpRight,
  Check,
  ChevronsLeft,
  Circle,
  CircleAlert,
  Clock,
  CloudUpload,
  CodeXml,
  FilePlus,
  Folder,
  SquareStack,
  GripVertical,
  Info,
  Play,
  RefreshCw,
  Settings,
  Square,
  SquareTerminal,
  TriangleAlert,
  WifiOff,
} from "lucide-react";
import { Icon, type IconProps } from "../Icon.tsx";

// Icons with a name of their own, so that the same thing looks the same on every screen.

export const BackupIcon = (icon: IconProps) => <Icon of={CloudUpload} {...icon} />;
export const CheckIcon = (icon: IconProps) => <Icon of={Check} {...icon} />;
/** For new screens: today's don't need it. */
export const CircleIcon = (icon: IconProps) => <Icon of={Circle} {...icon} />;
export const CircleInfoIcon = (icon: IconProps) => <Icon of={Info} {...icon} />;
export const ClockIcon = (icon: IconProps) => <Icon of={Clock} {...icon} />;
export const ConnectPullIcon = (icon: IconProps) => <Icon of={ArrowDownToLine} {...icon} />;
export const ConnectPushIcon = (icon: IconProps) => <Icon of={ArrowUpFromLine} {...icon} />;
/**
 * The name leaves the direction open: this drawing points left.
 */
export const DoubleCaretIcon = (icon: IconProps) => <Icon of={ChevronsLeft} {...icon} />;
export const DragIcon = (icon: IconProps) => <Icon of={GripVertical} {...icon} />;
/**
 * The round sign. `WarningIcon` has the same mark in a triangle.
 */
export const ExclamationIcon = (icon: IconProps) => <Icon of={CircleAlert} {...icon} />;
export const ExternalLinkIcon = (icon: IconProps) => <Icon of={ArrowUpRight} {...icon} />;
export const FileAddedIcon = (icon: IconProps) => <Icon of={FilePlus} {...icon} />;
/**
 * Draws the closed folder, the same one that the button in `BrowseInput` shows.
 */
export const FileFolderOpenedIcon = (icon: IconProps) => <Icon of={Folder} {...icon} />;
export const GearIcon = (icon: IconProps) => <Icon of={Settings} {...icon} />;
export const OfflineIcon = (icon: IconProps) => <Icon of={WifiOff} {...icon} />;
export const RefreshIcon = (icon: IconProps) => <Icon of={RefreshCw} {...icon} />;
export const SeveralSitesIcon = (icon: IconProps) => <Icon of={SquareStack} {...icon} />;
export const SiteShellIcon = (icon: IconProps) => <Icon of={SquareTerminal} {...icon} />;
export const VSIcon = (icon: IconProps) => <Icon of={CodeXml} {...icon} />;
export const WarningIcon = (icon: IconProps) => <Icon of={TriangleAlert} {...icon} />;

// Start and stop are the only filled icons. They are smaller, because a filled shape looks heavier.
export const PlayIcon = (icon: IconProps) => <Icon of={Play} filled size={14} {...icon} />;
/**
 * The size comes before the spread, so `<StopIcon size={20} />` passes 20 on to `Icon` and not 14.
 */
export const StopIcon = (icon: IconProps) => <Icon of={Square} filled size={14} {...icon} />;
