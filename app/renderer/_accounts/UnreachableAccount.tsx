import { Text } from "../_components/text/Text.tsx";

/** For people who are signed in to a hosting platform that doesn't answer. */
export const UnreachableAccount = () => <Text dimmed>Your hosting account can’t be reached right now.</Text>;
