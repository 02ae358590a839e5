/*
 * Offers the curtain as a command of the page and keeps its mark in the menu in step with it.
 */
import type { ClassroomPage } from "../feature.ts";
import type { MoreMenu } from "../menus/moreMenu.ts";
import { type Curtain, createCurtain } from "./curtain.ts";

export function joinCurtain(page: ClassroomPage, moreMenu: MoreMenu): Curtain {
  const curtain = createCurtain((on) => moreMenu.setActive("curtain", on));
  page.add({ commands: { curtain: curtain.toggle } });
  return curtain;
}
