#!/usr/bin/python3
"""A window of WebKit that a driver can control. Its settings stand in the environment."""
from os import environ

import gi

gi.require_version("Gtk", "3.0")
gi.require_version("WebKit2", "4.1")
from gi.repository import Gtk, WebKit2

# Apple turns these on in its own builds.
FEATURES = ["AccessHandle", "FileSystem", "FileSystemWritableStream", "StorageAPI", "StorageAPIEstimate"]

folder = environ["WEBKIT_FOLDER"]
data = WebKit2.WebsiteDataManager(base_data_directory=folder + "/data", base_cache_directory=folder + "/cache")
network = WebKit2.NetworkProxySettings.new(environ["WEBKIT_NETWORK"], None)
data.set_network_proxy_settings(WebKit2.NetworkProxyMode.CUSTOM, network)
context = WebKit2.WebContext.new_with_website_data_manager(data)
context.set_automation_allowed(True)
context.set_preferred_languages(["en-US"])

settings = WebKit2.Settings(hardware_acceleration_policy=WebKit2.HardwareAccelerationPolicy.NEVER)
settings.set_enable_write_console_messages_to_stdout(True)
# A camera and a microphone that only exist inside the browser.
settings.set_enable_media_stream(True)
settings.set_enable_mock_capture_devices(True)
if "WEBKIT_AGENT" in environ:
    settings.set_user_agent(environ["WEBKIT_AGENT"])
known = WebKit2.Settings.get_all_features()
for feature in (known.get(index) for index in range(known.get_length())):
    if feature.get_identifier() in FEATURES:
        settings.set_feature_enabled(feature, True)

with open(environ["WEBKIT_SCRIPT"], encoding="utf-8") as file:
    script = WebKit2.UserScript(
        file.read(),
        WebKit2.UserContentInjectedFrames.ALL_FRAMES,
        WebKit2.UserScriptInjectionTime.START,
        None,
        None,
    )


def open_view(opener=None):
    content = WebKit2.UserContentManager()
    content.add_script(script)
    origin = {"related_view": opener} if opener else {"web_context": context, "is_controlled_by_automation": True}
    view = WebKit2.WebView(settings=settings, user_content_manager=content, **origin)
    window = Gtk.Window(decorated=False, default_width=390, default_height=844)
    window.add(view)
    window.show_all()
    # Nobody else gives it the keyboard where there is no desktop.
    view.grab_focus()
    window.get_window().focus(0)
    view.connect("create", lambda _view, _action: open_view(view))
    view.connect("permission-request", lambda _view, request: request.allow() or True)
    view.connect("close", lambda _view: window.destroy())
    return view


def begin(_context, session):
    # The driver asks for a browser of this name.
    info = WebKit2.ApplicationInfo()
    info.set_name("MiniBrowser")
    session.set_application_info(info)
    session.connect("create-web-view::window", lambda _session: open_view())
    session.connect("create-web-view::tab", lambda _session: open_view())


context.connect("automation-started", begin)
Gtk.main()
