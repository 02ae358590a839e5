// What chat pages have in common. Labels are whole, and in lower case.

export const stopLabels = [
  "停止",
  "停止生成",
  "停止回答",
  "stop",
  "stop generating",
  "stop streaming",
  "stop responding",
];

export const sendLabels = ["发送", "send", "send message", "send prompt"];

export const disabled = ':disabled,[aria-disabled="true"]';

export const uploadMarker =
  '[role="progressbar"],progress,[aria-busy="true"],[data-uploading="true"],[data-state="uploading"],[data-upload-status="uploading"]';
