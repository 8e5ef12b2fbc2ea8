import { Layers } from "lucide-react";
import { LoadingDots } from "../_components/feedback/LoadingDots.tsx";
import { EmptyArea } from "../_components/text/EmptyArea.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import styles from "./Blueprints.module.css";
import { confirmDeleteBlueprint } from "./confirmDeleteBlueprint.tsx";
import { renameBlueprintModal } from "./RenameBlueprintModal.tsx";
import { SavedBlueprintCard } from "../_blueprints/SavedBlueprintCard.tsx";
import { useGetBlueprints } from "../_blueprints/useGetBlueprints.tsx";

/** The user's Blueprints, each with a menu to rename and delete it. */
export function BlueprintsList() {
  // Without the banner, Blueprints that can't be read would look as if they were gone.
  const { blueprints, isLoadingBlueprints, getBlueprints, showBanner } = useGetBlueprints({ showBannerOnError: true });

  const rename = async (name: string) => {
    await renameBlueprintModal(name);
    getBlueprints();
    showBanner("success", "Blueprint renamed!");
  };
  const remove = async (name: string) => {
    await confirmDeleteBlueprint(name);
    try {
      await ipcAsync("blueprintsService:deleteBlueprint", name);
      getBlueprints();
      showBanner("success", "Blueprint deleted!");
    } catch {
      showBanner("error", "Couldn't delete Blueprint. See the Orvel log for more details.");
    }
  };

  return (
    <section className={styles.list}>
      <Title size="medium">My Blueprints</Title>
      {isLoadingBlueprints && (
        <EmptyArea border={false}>
          <LoadingDots />
          <Text dimmed>Loading saved blueprints...</Text>
        </EmptyArea>
      )}
      {!isLoadingBlueprints && blueprints.length === 0 && (
        <div className={styles.empty}>
          <EmptyArea border={false} fadeIn>
            <Layers className={styles.picture} size={72} strokeWidth={4.5} absoluteStrokeWidth aria-hidden />
            <Title tag="h3" size="extra-large">
              No saved Blueprints
            </Title>
          </EmptyArea>
        </div>
      )}
      {blueprints.length > 0 && (
        <div className={styles.cards}>
          {blueprints.map((blueprint) => (
            <SavedBlueprintCard
              key={blueprint.name}
              blueprint={blueprint}
              showDropdown
              // The main process tells the user why a Blueprint can't have the new name.
              renameHandler={(name) => void rename(name).catch(reportError)}
              deleteHandler={(name) => void remove(name).catch(reportError)}
            />
          ))}
        </div>
      )}
    </section>
  );
}
