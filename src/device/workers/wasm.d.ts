/** The address of the file, relative to the script that imports it. */
declare module '*.wasm' {
  const address: string;
  export default address;
}
