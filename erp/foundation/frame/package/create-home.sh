home="$DPKG_ROOT/var/lib/torvale"

# Accounts and running services belong to this machine; an installation into another root leaves them alone.
if [ -z "$DPKG_ROOT" ] && ! getent passwd torvale >/dev/null; then
    adduser --system --group --quiet --no-create-home --home "$home" torvale
fi

# Root writes into this folder only while it is new: later the group could have laid links in it.
if [ ! -d "$home" ]; then
    install -d -m 0700 "$home"
    install -m 0640 /dev/null "$home/torvale.ini"
    [ -n "$DPKG_ROOT" ] || chown -R torvale:torvale "$home"
    chmod 2770 "$home"
fi
