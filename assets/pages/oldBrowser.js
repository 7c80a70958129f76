// Tells people whose browser is too old for the other scripts. This one keeps to what every browser can read.
function isTooOld() {
  try {
    new RegExp("(?<=a)");
    // Where there is no database at all, as in Safari's Lockdown Mode, that says nothing about the age.
    const hasOldStorage = "IDBFactory" in window && !("databases" in IDBFactory.prototype);
    return hasOldStorage || !("Segmenter" in Intl && "timeout" in AbortSignal);
  } catch (error) {
    return Boolean(error); // Named, since the oldest browsers can't read a "catch" without that.
  }
}

function showNotice() {
  const texts = {
    "zh-CN": "此浏览器版本过旧，无法使用 Orvella。请更新浏览器，或在其他浏览器或设备上打开此页面。",
    "zh-TW": "此瀏覽器版本過舊，無法使用 Orvella。請更新瀏覽器，或在其他瀏覽器或裝置上開啟此頁面。",
  };
  const notice = document.createElement("p");
  notice.setAttribute("role", "alert");
  notice.style.cssText = "margin: auto; padding: 24px; font: 16px/1.6 sans-serif";
  notice.textContent =
    texts[navigator.language] ||
    "This browser is too old for Orvella. Please update it, or open this page in another browser or on another device.";
  const place = document.getElementById("note") || document.body;
  place.textContent = "";
  place.appendChild(notice);
}

if (isTooOld()) addEventListener("DOMContentLoaded", showNotice);
