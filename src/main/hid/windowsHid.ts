/** What Windows itself tells about HID devices. Lists and identities come without opening a device for use. */
export interface WindowsHid {
  /** The length, in characters, of the list of present HID interfaces. */
  listLength(): { code: number; length: number };
  /** The paths of the present HID interfaces, each ended by a NUL. */
  list(length: number): { code: number; paths: string };
  /** A handle without access rights, which works while another program uses the device; none when refused. */
  open(path: string): number | null;
  attributes(handle: number): { vendorId: number; productId: number; release: number } | null;
  productName(handle: number): string | null;
  close(handle: number): void;
}

const shareReadWrite = 3;
const openExisting = 3;
const attributesSize = 12;
const productNameSize = 512;

/** Records pass as plain bytes: their layouts are the same on every Windows. */
export async function loadWindowsHid(): Promise<WindowsHid> {
  const { default: koffi } = await import("koffi");
  const hid = koffi.load("hid.dll");
  const configuration = koffi.load("cfgmgr32.dll");
  const kernel = koffi.load("kernel32.dll");
  const getHidGuid = hid.func("void __stdcall HidD_GetHidGuid(void *guid)");
  const getAttributes = hid.func("bool __stdcall HidD_GetAttributes(intptr_t device, void *attributes)");
  const getProductString = hid.func(
    "bool __stdcall HidD_GetProductString(intptr_t device, void *text, uint32_t size)",
  );
  const getListSize = configuration.func(
    "uint32_t __stdcall CM_Get_Device_Interface_List_SizeW(void *length, void *guid, void *device, uint32_t flags)",
  );
  const getList = configuration.func(
    "uint32_t __stdcall CM_Get_Device_Interface_ListW(void *guid, void *device, void *text, uint32_t length, uint32_t flags)",
  );
  const createFile = kernel.func(
    "intptr_t __stdcall CreateFileW(str16 path, uint32_t access, uint32_t share, void *security, uint32_t disposition, uint32_t flags, intptr_t template)",
  );
  const closeHandle = kernel.func("int __stdcall CloseHandle(intptr_t handle)");

  const hidClass = Buffer.alloc(16);
  getHidGuid(hidClass);

  return {
    listLength() {
      const length = Buffer.alloc(4);
      const code: number = getListSize(length, hidClass, null, 0);
      return { code, length: length.readUInt32LE() };
    },
    list(length) {
      const paths = Buffer.alloc(length * 2);
      const code: number = getList(hidClass, null, paths, length, 0);
      return { code, paths: paths.toString("utf16le") };
    },
    open(path) {
      const handle = Number(createFile(path, 0, shareReadWrite, null, openExisting, 0, 0));
      return handle === 0 || handle === -1 ? null : handle;
    },
    attributes(handle) {
      const record = Buffer.alloc(attributesSize);
      record.writeUInt32LE(attributesSize, 0);
      if (!getAttributes(handle, record)) return null;
      return {
        vendorId: record.readUInt16LE(4),
        productId: record.readUInt16LE(6),
        release: record.readUInt16LE(8),
      };
    },
    productName(handle) {
      const text = Buffer.alloc(productNameSize);
      return getProductString(handle, text, productNameSize)
        ? text.toString("utf16le").split("\0")[0]!
        : null;
    },
    close(handle) {
      closeHandle(handle);
    },
  };
}
