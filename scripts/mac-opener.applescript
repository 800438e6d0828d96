-- "Tesk Golf.app": what macOS shows of the launcher. It starts the program beside it, or, when
-- that runs already, brings its window back and hands it the link that was clicked.

on run
	startLauncher({})
end run

on reopen
	startLauncher({})
end reopen

on open location link
	startLauncher({link})
end open location

on startLauncher(links)
	set folderPath to do shell script "dirname " & quoted form of POSIX path of (path to me)
	set command to quoted form of (folderPath & "/tesk-golf")
	try
		do shell script "test -x " & command
	on error
		-- macOS runs what was just downloaded from a place of its own, without its folder.
		display alert "Tesk Golf can't find its files" message "Move the whole folder to Applications, then move this app out of the folder and back in, and open it again."
		return
	end try
	repeat with link in links
		set command to command & " " & quoted form of link
	end repeat
	do shell script command & " > /dev/null 2>&1 &"
end startLauncher
