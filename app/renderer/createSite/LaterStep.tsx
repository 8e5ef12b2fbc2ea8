import type { RouteComponentProps } from "react-router-dom";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { Text } from "../_components/text/Text.tsx";
import { CreateStep } from "./CreateStep.tsx";

/** Stands in for steps that come with a later version. */
export function LaterStep({ history }: RouteComponentProps) {
  return (
    <CreateStep
      title="Coming later"
      actions={
        <TextButton size="large" onClick={() => history.push("/main/create-site")}>
          Go back
        </TextButton>
      }
    >
      <Text dimmed>This part of Orvel comes with a later version.</Text>
    </CreateStep>
  );
}
