/** Explains the field for the files that an archive leaves out. */
export function ExclusionFilterHelp({ from }: { from: string }) {
  return (
    <>
      Add file extensions and names to exclude files from {from}. You can use wildcards to exclude file extensions such
      as <code>*.zip</code>. Separate each exclusion with a comma.
    </>
  );
}
