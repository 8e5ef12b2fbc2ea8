import { useState } from "react";
import { ToastContainer } from "../_components/feedback/ToastContainer.tsx";
import { ModalContainer } from "../_components/modals/TarnModal.tsx";
import styles from "./Gallery.module.css";
import type { GalleryExample } from "./GalleryExample.ts";

interface GalleryProps {
  groups: readonly { name: string; examples: readonly GalleryExample[] }[];
  themes: readonly string[];
}

/** Shows every control of the kit under its name, with a list of names that can be searched. */
export function Gallery({ groups, themes }: GalleryProps) {
  const [search, setSearch] = useState("");
  const found = groups
    .map(({ name, examples }) => ({
      name,
      examples: examples.filter((example) => example.name.toLowerCase().includes(search.trim().toLowerCase())),
    }))
    .filter(({ examples }) => examples.length > 0);

  return (
    <>
      <div className={styles.gallery}>
        <nav className={styles.names} aria-label="Controls">
          <input
            type="search"
            className={styles.search}
            aria-label="Find a control"
            placeholder="Find a control"
            value={search}
            onChange={(event) => setSearch(event.target.value)}
          />
          {found.map(({ name, examples }) => (
            <ul key={name} aria-label={name}>
              {examples.map((example) => (
                <li key={example.name}>
                  <a href={`#${anchorOf(example)}`}>{example.name}</a>
                </li>
              ))}
            </ul>
          ))}
        </nav>
        <main className={styles.groups}>
          <h1 className={styles.title}>Controls</h1>
          {found.map(({ name, examples }) => (
            <section key={name}>
              <h2 className={styles.group}>{name}</h2>
              {examples.map((example) => (
                <article key={example.name} id={anchorOf(example)} className={styles.example}>
                  <h3 className={styles.name}>{example.name}</h3>
                  <div className={styles.themes}>
                    {themes.map((theme) => (
                      <div key={theme} className={`theme--${theme} ${styles.stage}`}>
                        <div style={{ width: example.width }}>{example.render()}</div>
                      </div>
                    ))}
                  </div>
                </article>
              ))}
            </section>
          ))}
        </main>
      </div>
      <ModalContainer />
      <ToastContainer />
    </>
  );
}

/** "Button: disabled" → "button-disabled" */
function anchorOf({ name }: GalleryExample): string {
  return name.toLowerCase().replace(/\W+/g, "-");
}
