/** The address of the file, seen from the script that imports it. */
declare module '*.wasm' {
  const address: string;
  export default address;
}
