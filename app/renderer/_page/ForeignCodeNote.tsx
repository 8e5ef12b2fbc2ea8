import { Text } from "../_components/text/Text.tsx";

/** Stands where people take in what others have made. `of` names it. */
export function ForeignCodeNote({ of }: { of: string }) {
  return (
    <Text size="small" dimmed>
      The code of {of} runs with your rights on this computer.
    </Text>
  );
}
