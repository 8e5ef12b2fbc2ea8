/*
 * Opens a modal that lists the theme, settings, service versions and active plugins of a
 * Blueprint. All of it comes from the object that the caller passes in, so nothing is loaded here.
 * The modal is only for reading: it has no submit, and its close button counts as a cancel.
 */
import { VuzererorServiceSharedUtils } from "../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { Blueprint } from "../../shared/types/Blueprint.ts";
import { Close } from "../_components/buttons/Close.tsx";
import { TableList } from "../_components/lists/TableList.tsx";
import { TableListRow } from "../_components/lists/TableListRow.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { invokeModal, type ModalContentProps } from "../_modals/invokeModal.tsx";
import styles from "./ShowDetailsModal.module.css";

/** Shows what a Blueprint contains. */
export function invokeShowBpDetailsModal(blueprint: Blueprint): void {
  // The content brings its own heading and close button, so those of the modal are hidden. Callers
  // get no promise back, which is why a failure has to be reported here. Otherwise, it would end
  // as an unhandled rejection.
  invokeModal({
    title: `${blueprint.name} blueprint details`,
    hideTitle: true,
    hideCloseIcon: true,
    content: <ShowDetailsModal blueprint={blueprint} />,
  }).catch(reportError);
}

function ShowDetailsModal({ blueprint, onCancel }: { blueprint: Blueprint } & ModalContentProps) {
  // Missing fields show up in different ways. Without a theme that is active or a PHP version, the
  // row stays but gets no value. Multisite and headless read "No". A missing web server or
  // database leaves out its whole row.
  const { name, created, themes, plugins, phpVersion, webServer, database, multisite, headless } = blueprint;
  // Inactive plugins are left out. If one of three plugins is active, the list has one row. If
  // none is, or if the Blueprint has no plugin list, the heading of the section disappears as
  // well.
  const activePlugins = (plugins ?? []).filter(({ status }) => status === "active");
  return (
    <div className={styles.details}>
      <div className={styles.close}>
        <Close aria-label="Close blueprint details" onClick={onCancel} />
      </div>
      <header className={styles.head}>
        <Title>{name} details</Title>
        <Text dimmed>Information about {name} Blueprint</Text>
      </header>
      <TableList>
        <TableListRow label="Created">{created}</TableListRow>
        <TableListRow label="Enabled theme">{themes?.find(({ status }) => status === "active")?.title}</TableListRow>
        <TableListRow label="Multisite">{multisite ? "Yes" : "No"}</TableListRow>
        <TableListRow label="Headless">{headless ? "Yes" : "No"}</TableListRow>
        <TableListRow label="PHP">{phpVersion && `v${phpVersion}`}</TableListRow>
        {[webServer, database].map(
          (service) =>
            service && (
              <TableListRow
                key={service.name}
                label={VuzererorServiceSharedUtils.capitalizeServiceName(service.name ?? "")}
              >{`v${service.version}`}</TableListRow>
            ),
        )}
      </TableList>
      {activePlugins.length > 0 && (
        <>
          <Title tag="h3" size="medium">
            Installed plugins
          </Title>
          <TableList>
            {activePlugins.map((plugin) => (
              <TableListRow key={plugin.file} label={plugin.title}>{`v${plugin.version}`}</TableListRow>
            ))}
          </TableList>
        </>
      )}
    </div>
  );
}
