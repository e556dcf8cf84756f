// Runs on the page of a package, between the settings and the player that reads them. The address of the page says which
// buttons to show below the content.

declare const H5PIntegration: { contents: Record<string, { displayOptions: Record<string, boolean> }> };

const query = new URLSearchParams(location.search);
for (const { displayOptions } of Object.values(H5PIntegration.contents)) {
  for (const option of ['frame', 'export', 'embed', 'copyright', 'icon', 'copy']) {
    displayOptions[option] = query.get(option) === '1';
  }
}

export {};
